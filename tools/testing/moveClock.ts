// `npm run flaky` runs tests on another day, or with a clock that stands still for a while.
const { VITE_TESTS_OFFSET_MS = 0, VITE_TESTS_STEP_MS = 1 } = import.meta.env as Record<string, string>

moveClock({ offsetMs: Number(VITE_TESTS_OFFSET_MS), stepMs: Number(VITE_TESTS_STEP_MS) })

/**
 * Puts the clock on by an offset, and lets it stand still for a step at a time, so that all that happens meanwhile has one
 * time. Workers keep the real time. It also runs as the first script of a page, so it may use nothing from outside.
 */
export function moveClock({ offsetMs, stepMs }: { offsetMs: number; stepMs: number }): void {
  if (offsetMs === 0 && stepMs <= 1) return
  const RealDate = Date
  const { now } = Date
  const movedNow = () => Math.floor((now() + offsetMs) / stepMs) * stepMs
  const MovedDate = new Proxy(RealDate, {
    construct: (target, values, caller) =>
      Reflect.construct(target, values.length > 0 ? values : [movedNow()], caller) as Date,
  })
  RealDate.now = movedNow
  let current: DateConstructor = MovedDate
  // Vitest knows the real one, and puts it back when a test ends its fake timers.
  Object.defineProperty(globalThis, 'Date', {
    configurable: true,
    get: () => current,
    set(value: DateConstructor) {
      current = value === RealDate ? MovedDate : value
    },
  })
}
