import { vi } from 'vitest'

/** Waits until the check passes. By itself `vi.waitFor` gives up after a second, which a busy machine soon needs. */
export function eventually<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout: 60_000 })
}
