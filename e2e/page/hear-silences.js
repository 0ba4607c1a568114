/** Runs in the page: lets `silences.js` hear all that goes to the speakers through an audio graph. */
window.heard = [];
window.soundNow = undefined;
const { connect } = AudioNode.prototype;
const listeners = new Map();

async function createListener(context) {
  await context.audioWorklet.addModule("/silences.js");
  const listener = new AudioWorkletNode(context, "silences", {
    channelCount: 1,
    channelCountMode: "explicit",
  });
  listener.port.onmessage = ({ data: { now, silence } }) => {
    if (now) window.soundNow = now;
    else window.heard.push(silence);
  };
  // Nothing hears what isn't connected. It says nothing itself.
  connect.call(listener, context.destination);
  return listener;
}

AudioNode.prototype.connect = function (target, ...others) {
  const { context } = this;
  if (target === context.destination && context instanceof AudioContext) {
    const listener = listeners.get(context) ?? createListener(context);
    listeners.set(context, listener);
    listener.then((node) => connect.call(this, node));
  }
  return connect.call(this, target, ...others);
};
