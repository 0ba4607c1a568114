/** Hosts the exchange with a phone in a thread of its own. */
import { parentPort } from "node:worker_threads";
import { errorCode, errorMessage } from "../../shared/errors";
import { createKfLan1020 } from "./lan-exchange";
import { hearPort, tellPort } from "./lan-port";
import type { LanQuestion, LanReply } from "./lan-thread";

const port = parentPort;
if (!port) throw new Error("This program runs only as a thread of the host");
const reply = (message: LanReply) => void tellPort(port, message);
const exchange = createKfLan1020({ emit: (event, detail) => reply({ event, detail }) });

hearPort(port, async (message) => {
  const { id, fields } = message as LanQuestion;
  try {
    reply({ id, result: await exchange.request(fields) });
  } catch (error) {
    reply({ id, fault: errorMessage(error), code: errorCode(error) });
  }
});
