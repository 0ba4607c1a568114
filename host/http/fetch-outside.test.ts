import { once } from "node:events";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import tls from "node:tls";
import { expect, onTestFinished, test, vi } from "vitest";

/** Of a virus scanner that vouches for every address itself. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgvOSU8qeIMp8Opted
IPVTrf7ylnOGNngvM3CQVDWbKrqhRANCAATG0mCK1gaYqx064e3387pztPL7Bjpj
x3C68M4eZclgxxAOHaMzgp7R+Ohx9X0ZyqiE6AS9TDEDf4O07Kd7Z4A7
-----END PRIVATE KEY-----`;
const cert = `-----BEGIN CERTIFICATE-----
MIIBajCCAQ+gAwIBAgIBATAKBggqhkjOPQQDAjAYMRYwFAYDVQQDDA1WaXJ1cyBz
Y2FubmVyMCAXDTIwMDEwMTAwMDAwMFoYDzIxMjAwMTAxMDAwMDAwWjAYMRYwFAYD
VQQDDA1WaXJ1cyBzY2FubmVyMFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcDQgAExtJg
itYGmKsdOuHt9/O6c7Ty+wY6Y8dwuvDOHmXJYMcQDh2jM4Ke0fjocfV9GcqohOgE
vUwxA3+DtOyne2eAO6NIMEYwFAYDVR0RBA0wC4IJbG9jYWxob3N0MA8GA1UdEwEB
/wQFMAMBAf8wHQYDVR0OBBYEFDKTO+OzTLUfPA8d/V/zaLCynRBsMAoGCCqGSM49
BAMCA0kAMEYCIQDLhG4nAKsf7WoLUR8PfRvuQWwV9umd1BMATtR9wXw0NgIhAI9i
r3I9txAk/4zamugbVY7t3zQFg+E6wQP5LHnL8IHc
-----END CERTIFICATE-----`;

/** Older ones of Node don't have them. */
const certificates = tls as unknown as { getCACertificates(kind: string): string[] };

test.runIf("setDefaultCACertificates" in tls)(
  "whoever the system vouches for is trusted, and nobody else",
  async () => {
    const server = createServer({ key, cert }, (_, response) => response.end("there")).listen(0);
    onTestFinished(() => void server.close());
    await once(server, "listening");
    const address = `https://localhost:${(server.address() as AddressInfo).port}/`;
    const list = certificates.getCACertificates;
    const spy = vi.spyOn(certificates, "getCACertificates");
    const askWith = async (system: string[]) => {
      spy.mockImplementation((kind) => (kind === "system" ? system : list(kind)));
      vi.resetModules();
      const { fetchOutside } = await import("./fetch-outside");
      return (await fetchOutside(address, {})).text();
    };
    await expect(askWith([])).rejects.toThrow("fetch failed");
    expect(await askWith([cert])).toBe("there");
  },
);
