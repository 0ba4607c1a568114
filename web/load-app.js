/**
 * Loads the page's program as an ordinary script. Of a module the browser engine keeps no compiled code from one start to
 * the next, which would cost a tenth of a second each time.
 */
const program = document.createElement("script");
program.src = document.querySelector("link[rel=preload]").href;
document.head.append(program);
