import { playwright } from "@vitest/browser-playwright";
import { defineConfig, type TestProjectInlineConfiguration } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { headlessChromiumPath } from "./desktop/chromium/chromium-path.mjs";

const repository = import.meta.dirname;
/** Under Wine a Windows program saves its files many times slower. */
const isWindows = process.platform === "win32" || process.env.KLANGFACH_TEST_WINDOWS !== undefined;
/** A busy machine may need seconds for what else takes a moment, and minutes for what takes seconds. */
const longest = isWindows || process.env.KLANGFACH_LATE ? 1_200_000 : 180_000;
/** Whoever asks for many random cases waits for them. */
const testTimeout = process.env.VITE_RANDOM_CASES ? 0 : longest;
const patience = {
  testTimeout,
  hookTimeout: longest,
  expect: { poll: { timeout: isWindows ? 120_000 : 30_000 } },
};
const leaveAsFound = "shared/testing/leave-as-found.ts";
const hostFolders = ["shared", "desktop", "host", "audio", "music", "install", "tools"];
const featureFolders = ["exchange", "catalogue", "extras"];

/** Without isolation one page runs many files: to load all modules anew takes longer than most tests. */
function pageTests(
  name: string,
  folders: readonly string[],
  isolate: boolean,
): TestProjectInlineConfiguration {
  return {
    // React's development build, so that its warnings show in tests.
    optimizeDeps: {
      include: [
        "react",
        "react-dom",
        "react-dom/client",
        "react/jsx-dev-runtime",
        "lucide-react",
        "saxes",
        "exceljs",
        "fast-check",
      ],
    },
    test: {
      name,
      include: folders.map((folder) => `${folder}/**/*.test.{ts,tsx}`),
      exclude: featureFolders.map((folder) => `${folder}/host/**`),
      isolate,
      setupFiles: [
        "ui/shell/base/testing/fresh-page.ts",
        ...(process.env.KLANGFACH_LATE ? ["e2e/page/late.js"] : []),
      ],
      ...patience,
      browser: {
        enabled: true,
        headless: true,
        screenshotFailures: false,
        provider: playwright({
          launchOptions: {
            executablePath: headlessChromiumPath(),
            args: ["--autoplay-policy=no-user-gesture-required", "--disable-background-networking"],
          },
        }),
        instances: [{ browser: "chromium", viewport: { width: 1200, height: 850 } }],
      },
    },
  };
}

/** On a new machine the largest files begin first. This one is small, but listens to music for a minute. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) => Number(moduleId.endsWith("e2e/cut-tone.test.ts"));
    return (await super.sort(files)).sort((a, b) => isLong(b) - isLong(a));
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    // Only here does it count: a browser that starts late would otherwise drop every test of the page.
    browser: { connectTimeout: 600_000 },
    // Many tests wait most of their time, for a program or for music to end.
    maxWorkers: "100%",
    projects: [
      {
        test: {
          name: "host",
          environment: "node",
          // Nothing is built for these tests, so worker threads get their programs from the sources.
          alias: [
            { find: /^.*\/worker-file$/, replacement: `${repository}/host/processes/testing/worker-file.ts` },
          ],
          include: [
            ...hostFolders.map((folder) => `${folder}/**/*.test.ts`),
            ...featureFolders.map((folder) => `${folder}/host/**/*.test.ts`),
          ],
          // That desktop is one for Linux.
          exclude: isWindows ? ["desktop/chromium/**"] : [],
          // To load all modules anew takes longer than most tests. Under Wine a process may come to a halt, which then costs one file.
          isolate: isWindows,
          setupFiles: [leaveAsFound],
          ...patience,
        },
      },
      pageTests("page", ["records", "texts", "documents", "ui", "exchange", "catalogue"], false),
      // Their sounds, windows and channels last as long as their page.
      pageTests("extras", ["extras"], true),
      {
        test: {
          name: "program",
          environment: "node",
          include: [process.env.KLANGFACH_TEST_WINDOWS ? "e2e/**/*.test.ts" : "e2e/*.test.ts"],
          globalSetup: "e2e/build-beside.ts",
          setupFiles: [leaveAsFound, "e2e/built-program.ts"],
          // Vitest takes its projects by their names, so these begin as soon as the host's tests leave room.
          ...patience,
          // They share no more than what drives the programs, which takes long to load.
          isolate: false,
        },
      },
    ],
  },
});
