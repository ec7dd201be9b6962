// Ends a run of tests by naming those that passed only at their second try. Each is a fault to mend.
export default class RetriedTestsReporter {
  onTestRunEnd(modules) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests.filter((each) => each.diagnostic()?.flaky)) {
      const [reason] = test.result().errors?.[0]?.message.split('\n') ?? [];
      console.log(
        `Needed a second try: ${test.module.moduleId.replace(/.*\/src\//, 'src/')} > ${test.fullName}: ${reason}`,
      );
    }
  }
}
