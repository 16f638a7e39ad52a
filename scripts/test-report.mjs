// What a run came to, for scripts/test.mjs to tell: it alone knows which lines are of use to a person.
import { writeFileSync } from 'node:fs'
import { JsonReporter } from 'vitest/node'

// oxlint-disable-next-line import/no-default-export -- the test runner wants one
export default class TestReport extends JsonReporter {
  async onTestRunEnd(modules, errors) {
    await super.onTestRunEnd(modules)
    // What broke while no test ran is in no test's result.
    for (const { stack, message, VITEST_TEST_PATH: file } of errors) {
      console.error(`${file ?? ''}\n${stack ?? message}`)
    }
  }

  async writeReport(report) {
    writeFileSync(process.env.BRISEL_TEST_REPORT, report)
  }
}
