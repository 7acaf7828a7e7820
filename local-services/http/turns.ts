import type { Release } from '#packages/core/lifetime/Owner.ts'

export function every(intervalMs: number, run: () => void): Release {
  const timer = setInterval(run, intervalMs)
  return () => clearInterval(timer)
}
