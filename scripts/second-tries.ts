import type { Reporter, TestCase } from 'vitest/node'

/** Names the tests that passed only when they were tried again: CI lets them pass, and nobody would hear of them. */
export default class SecondTries implements Reporter {
  private readonly late: string[] = []

  onTestCaseResult(test: TestCase): void {
    if (test.diagnostic()?.flaky) this.late.push(`${test.module.relativeModuleId}: ${test.fullName}`)
  }

  onTestRunEnd(): void {
    if (this.late.length > 0) console.log(`\nThese passed only at a further try:\n  ${this.late.join('\n  ')}`)
  }
}
