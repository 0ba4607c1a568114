/** Brings a fresh machine to the point where everything else runs. Plain Node: no package is there yet. */
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { chromiumPath } from "../desktop/chromium/chromium-path.mjs";

const repository = new URL("../", import.meta.url);

/**
 * Fonts with the measures of the usual office fonts and one with the signs that they lack, the tools that read and make
 * music files and read PDFs, the private network of a test, and what the program has learned of eight languages to read
 * photos in them.
 */
const DEBIAN_PACKAGES = [
  "ffmpeg",
  "fonts-crosextra-carlito",
  "fonts-dejavu-core",
  "fonts-liberation",
  "iproute2",
  "libchromaprint-tools",
  "poppler-utils",
  "tesseract-ocr-deu",
  "tesseract-ocr-ell",
  "tesseract-ocr-eng",
  "tesseract-ocr-fra",
  "tesseract-ocr-nld",
  "tesseract-ocr-por",
  "tesseract-ocr-rus",
  "tesseract-ocr-spa",
];

/**
 * Says nothing when nothing is to do. Whatever else a command needs of Debian is asked for at once.
 * @param {string[]} morePackages
 */
export function setUp(morePackages = []) {
  requireNode();
  if (process.platform !== "win32") installPackages(morePackages);
  if (packagesMatchLock()) return;
  console.log("Installing the npm packages that Klangfach needs …");
  // Its warnings are about packages that only Windows or a release needs.
  run("npm ci --loglevel=error", "The npm packages could not be installed.");
}

/** On Windows the program runs on Electron, whose package needs a younger Node.js than everything else. */
function requireNode() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (process.platform === "win32" && major * 100 + minor < 2212) {
    stop(`Klangfach needs Node.js 22.12 or newer; this is ${process.versions.node}.`);
  }
}

/** @param {string[]} more */
function installPackages(more) {
  if (existsSync("/usr/bin/apt-get")) {
    const browser = chromiumPath() ? [] : ["chromium", "chromium-sandbox"];
    installDebianPackages([...DEBIAN_PACKAGES, ...browser, ...more]);
  } else if (!chromiumPath()) {
    stop("Klangfach needs Chromium: install it, or name its path in KLANGFACH_CHROMIUM.");
  }
}

/** @param {string[]} names */
function installDebianPackages(names) {
  const missing = missingDebianPackages(names);
  if (missing.length === 0) return;
  // Debian's own updates, which often run when a computer has just started, are waited for.
  const install = `apt-get install -o DPkg::Lock::Timeout=900 --yes --no-install-recommends ${missing.join(" ")}`;
  if (process.getuid?.() !== 0) {
    stop(
      `Some Debian packages are missing. This installs them:\n\n  sudo sh -c "apt-get update && ${install}"\n`,
    );
  }
  run(`apt-get update && ${install}`, "The Debian packages could not be installed.");
}

/** @param {string[]} names */
function missingDebianPackages(names) {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: dpkg-query fills these places itself.
  const query = spawnSync("dpkg-query", ["-W", "-f=${db:Status-Status} ${Package}\n", ...names], {
    encoding: "utf8",
  });
  const installed = new Set(query.stdout.split("\n"));
  return names.filter((name) => !installed.has(`installed ${name}`));
}

/** npm notes what it installed; packages for other systems are left out of that. */
function packagesMatchLock() {
  const note = new URL("node_modules/.package-lock.json", repository);
  if (!existsSync(note)) return false;
  const installed = readPackages(note);
  return Object.entries(readPackages(new URL("package-lock.json", repository))).every(
    ([path, wanted]) =>
      path === "" ||
      (installed[path] ? installed[path].version === wanted.version : wanted.optional === true),
  );
}

function readPackages(lockFile) {
  return JSON.parse(readFileSync(lockFile, "utf8")).packages;
}

function run(command, failure) {
  const { status } = spawnSync(command, {
    cwd: repository,
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    shell: true,
    stdio: ["ignore", "inherit", "inherit"],
  });
  if (status !== 0) stop(failure);
}

function stop(message) {
  console.error(message);
  process.exit(1);
}
