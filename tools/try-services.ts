/**
 * `npm run try-services`: asks the real services outside, and says within a minute of each whether it still answers as
 * the program expects. It needs a network; what needs more is named by those lines that weren't tried.
 */
import { tryServices } from "./service-trials";

await tryServices(process.env, ({ result, service, words }) => {
  if (result === "FAILED") process.exitCode = 1;
  console.log(`${result.padEnd(11)}${service.padEnd(24)}${words}`);
});
// A station that was left, or a proof that nobody waits for any more, may still hold a connection.
process.exit();
