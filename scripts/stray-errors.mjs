// A reporter beside the one that counts, which leaves out what broke while no test ran.
// oxlint-disable-next-line import/no-default-export -- the test runner wants one
export default class StrayErrors {
  onTestRunEnd(_modules, errors) {
    for (const { stack, message, VITEST_TEST_PATH: file } of errors) {
      console.error(`${file ?? ''}\n${stack ?? message}`)
    }
  }
}
