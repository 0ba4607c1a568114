/** The files of page tests follow each other in one page, and each finds it as the first one did. */
document.body.replaceChildren();
for (const element of [document.documentElement, document.body]) {
  for (const { name } of [...element.attributes]) element.removeAttribute(name);
}
document.documentElement.lang = "en";
localStorage.clear();
sessionStorage.clear();
delete window.KFNative;
