// Notes how long the clicks and keys of a journey hold up its page. Only the week's bench asks for it.
import { appendFileSync } from 'node:fs'
import type { Page } from 'playwright'

export interface Holdup {
  day: string
  /** The click or key that came last before the page's next paint. */
  input: string
  ms: number
}

/** An entry of a long frame names the scripts that ran in it. */
interface FrameTiming extends PerformanceEntry {
  scripts?: { invokerType: string; duration: number }[]
}

declare global {
  /** In the page. */
  var noteHoldup: (holdup: Omit<Holdup, 'day'>) => void
}

export async function recordHoldups(page: Page, day: string): Promise<void> {
  const file = process.env['KESTRUNE_HOLDUPS']
  if (!file) return
  await page.exposeFunction('noteHoldup', (holdup: Omit<Holdup, 'day'>) =>
    appendFileSync(file, `${JSON.stringify({ day, ...holdup })}\n`),
  )
  await page.addInitScript(observeHoldups)
}

/** An init script. */
function observeHoldups(): void {
  /**
   * A screen that opens for the first time is drawn after the click's own paint, when its code is there. What comes later
   * than this has other causes, such as prices and changes of other devices, for as long as the page is left alone.
   */
  const ANSWERED_WITHIN_MS = 1000
  // A clock that is set also replaces the frames, which are timed here. The page gets all but the date back.
  const { Date: _, ...replaced }: Record<string, unknown> = globalThis.__pwClock?.builtins ?? {}
  Object.assign(globalThis, replaced)

  const inputs: { atMs: number; name: string }[] = []
  const note = (event: Event) => {
    const target = event.target as Element
    const name = target.closest('button')?.textContent || target.closest('[aria-label]')?.ariaLabel || target.className
    const key = event instanceof KeyboardEvent ? `${event.key} in ` : ''
    inputs.push({ atMs: performance.now(), name: `${event.type} ${key}${String(name).slice(0, 40)}` })
  }
  for (const type of ['pointerdown', 'click', 'keydown', 'input']) addEventListener(type, note, true)

  const observer = new PerformanceObserver((list) => {
    for (const { startTime, duration, scripts = [] } of list.getEntries() as FrameTiming[]) {
      const input = inputs.findLast(({ atMs }) => atMs <= startTime + duration)
      const loading = scripts.filter(({ invokerType }) => invokerType === 'module-script')
      const loadingMs = loading.reduce((sum, script) => sum + script.duration, 0)
      if (input && startTime - input.atMs < ANSWERED_WITHIN_MS)
        noteHoldup({ input: input.name, ms: duration - loadingMs })
    }
  })
  observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
  // Running the code of a new screen doesn't count.
  observer.observe({ type: 'long-animation-frame' })
}
