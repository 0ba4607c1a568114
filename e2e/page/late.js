/**
 * Makes a page as late as on an old computer that is busy: whatever it puts off rests for a while first. A test that
 * looks too early then fails each time, not once in a hundred. Everything keeps its order.
 */
// Many files of tests may follow each other in one page.
if (!window.isLate) {
  window.isLate = true;
  const later = window.setTimeout.bind(window);
  const clock = performance.now.bind(performance);
  // Some tests choose the page's chances.
  const { random } = Math;
  let end = 0;
  /** How long what is put off now has to rest. What follows soon after a rest belongs to it. */
  const rest = () => {
    const now = clock();
    if (now > end + 60) end = now + 300 + random() * 600;
    const time = Math.max(0, Math.ceil(end - now));
    if (time > 0) end = now + time + 0.01;
    return time;
  };

  window.setTimeout = (run, time = 0, ...words) => later(run, Math.max(time, rest()), ...words);
  const { postMessage } = MessagePort.prototype;
  MessagePort.prototype.postMessage = function (...words) {
    const time = rest();
    if (time > 0) later(() => postMessage.apply(this, words), time);
    else postMessage.apply(this, words);
  };
  const { postTask } = Scheduler.prototype;
  Scheduler.prototype.postTask = function (run, options) {
    return postTask.call(this, run, { ...options, delay: Math.max(options?.delay ?? 0, rest()) });
  };
}
