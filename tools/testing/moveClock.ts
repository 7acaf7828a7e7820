/**
 * `npm run flaky` runs tests on another day, or with a clock that stands still for a while, so that all that happens
 * meanwhile has one time. Otherwise this does nothing.
 */
const { VITE_TESTS_OFFSET_MS = 0, VITE_TESTS_STEP_MS = 1 } = import.meta.env as Record<string, string>

const RealDate = Date
const { now } = Date

if (Number(VITE_TESTS_OFFSET_MS) !== 0 || Number(VITE_TESTS_STEP_MS) > 1) {
  const stepMs = Number(VITE_TESTS_STEP_MS)
  const movedNow = () => Math.floor((now() + Number(VITE_TESTS_OFFSET_MS)) / stepMs) * stepMs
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
