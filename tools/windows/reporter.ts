/** Tells of each test as soon as it has ended, and why it failed. */
import type { Reporter, TestCase, TestModule, TestProject, Vitest } from "vitest/node";
import { note, type Outcome, UNFINISHED } from "./notes";

export default class implements Reporter {
  #vitest: Vitest | undefined;

  onInit(vitest: Vitest): void {
    this.#vitest = vitest;
  }

  onTestModuleQueued(file: TestModule): void {
    noteFile(nameOf(file), UNFINISHED);
  }

  onTestCaseResult(test: TestCase): void {
    const { errors = [], state } = test.result();
    const seconds = ((test.diagnostic()?.duration ?? 0) / 1000).toFixed(1);
    console.log(`${markOf(state)} ${nameOf(test.module)}: ${test.fullName} (${seconds} s)`);
    this.#explain(errors, test.project);
  }

  onTestModuleEnd(file: TestModule): void {
    const tests = [...file.children.allTests()];
    const inState = (wanted: string) => tests.filter((test) => test.result().state === wanted);
    const errors = [file, ...file.children.allSuites()].flatMap((suite) => suite.errors());
    this.#explain(errors, file.project);
    noteFile(nameOf(file), {
      passed: inState("passed").length,
      skipped: inState("skipped").length,
      failed: [
        ...inState("failed").map(({ fullName }) => fullName),
        ...(errors.length > 0 ? ["what stands around its tests"] : []),
      ],
    });
  }

  onTestRunEnd(_files: readonly TestModule[], errors: readonly object[]): void {
    this.#explain(errors);
    if (errors.length > 0) noteFile("outside of all tests", { ...UNFINISHED, failed: ["see above"] });
  }

  #explain(errors: readonly object[], project?: TestProject): void {
    for (const error of errors) this.#vitest?.logger.printError(error, project && { project });
  }
}

function markOf(state: string): string {
  return state === "failed" ? "FAILED " : state.padEnd(7);
}

function nameOf({ relativeModuleId }: TestModule): string {
  return relativeModuleId.replaceAll("\\", "/");
}

function noteFile(file: string, outcome: Outcome): void {
  note(process.env.KLANGFACH_TEST_NOTES ?? "", file, outcome);
}
