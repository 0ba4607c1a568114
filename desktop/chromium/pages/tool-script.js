// @ts-check
/** Gives a page of the desktop itself its two ways to speak. */
{
  /** @type {Map<number, { resolve: (value: unknown) => void, reject: (error: Error) => void }>} */
  const questions = new Map();
  let last = 0;
  const tell = globalThis.toolTell;
  Object.assign(globalThis, {
    /** @param {unknown} question */
    toolAsk: (question) =>
      new Promise((resolve, reject) => {
        last += 1;
        questions.set(last, { resolve, reject });
        tell(JSON.stringify({ question, number: last }));
      }),
    /** @param {unknown} answer */
    toolAnswer: (answer) => tell(JSON.stringify({ answer })),
    /** @param {number} number @param {unknown} value @param {string} [failure] */
    toolReceive(number, value, failure) {
      const question = questions.get(number);
      questions.delete(number);
      if (failure === undefined) question?.resolve(value);
      else question?.reject(new Error(failure));
    },
  });
}
