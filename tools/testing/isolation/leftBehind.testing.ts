import { expect, test } from 'vitest'

/** The state of a module that nobody resets. */
const visitors: string[] = []

/**
 * Two test files call this and clean up nothing. Whichever comes second fails if it sees what the other has left. Without
 * `forgetLastFile.ts`, `npx vitest run --maxWorkers=1 tools/testing/isolation` shows it.
 */
export function leaveAllBehind(visitor: string): void {
  test('nothing of another test file is here', async () => {
    await new Promise((resolve) => setTimeout(resolve, 20))
    const found = {
      visitors: [...visitors],
      global: Reflect.get(globalThis, 'leftBehind') as unknown,
      setting: process.env['LEFT_BEHIND'],
      ticking: Reflect.get(globalThis, 'leftTicking') as unknown,
    }
    visitors.push(visitor)
    Reflect.set(globalThis, 'leftBehind', visitor)
    process.env['LEFT_BEHIND'] = visitor
    setInterval(() => Reflect.set(globalThis, 'leftTicking', visitor))
    expect(found).toEqual({ visitors: [], global: undefined, setting: undefined, ticking: undefined })
  })
}
