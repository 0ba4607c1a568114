/** Shows the last picture before anything else is loaded. */
import { showPicture } from "../base/last-picture";

const root = document.getElementById("root");
// Other windows of this page show other things.
if (root && location.search === "") showPicture(root);
