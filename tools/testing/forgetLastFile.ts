// What runs first for each test file in Node.
import { vi } from 'vitest'
// Before the globals are noted, since one of them holds the hashing of Node.
import './quickPasswords.ts'

/** What a process had before its first test file, and the timers that the present one has set. */
const AT_FIRST = Symbol.for('kestrune.atFirst')
interface Process {
  globals: Set<PropertyKey>
  replaced: { Date: DateConstructor; fetch: typeof fetch }
  now: () => number
  settings: NodeJS.ProcessEnv
  timers: NodeJS.Timeout[]
}
const shared = globalThis as { [AT_FIRST]?: Process }

forgetLastFile()

/**
 * Test files follow one another in a process, since to start one for each takes twice as long. What a file has left in
 * modules, globals, settings or timers goes before the next one begins, so nobody has to remember it.
 */
export function forgetLastFile(): void {
  if (shared[AT_FIRST]) {
    // A file of which no test has run hasn't done this at its end. Before the first file it would be too early, since Vitest
    // keeps the clock that it finds here for the real one, and that has yet to be moved.
    vi.useRealTimers()
    vi.unstubAllGlobals()
    vi.unstubAllEnvs()
  }
  vi.resetModules()
  const { globals, replaced, now, settings, timers } = (shared[AT_FIRST] ??= {
    globals: new Set([...Reflect.ownKeys(globalThis), AT_FIRST]),
    replaced: { Date, fetch },
    now: Date.now,
    settings: { ...process.env },
    timers: noteTimers(),
  })
  // Those that wouldn't keep the process alive are the platform's own, and belong to its connections.
  for (const timer of timers.splice(0)) if (timer.hasRef()) clearTimeout(timer)
  for (const name of Reflect.ownKeys(globalThis)) if (!globals.has(name)) Reflect.deleteProperty(globalThis, name)
  for (const name of Object.keys(process.env)) if (!(name in settings)) delete process.env[name]
  Object.assign(process.env, settings)
  // The setup of each file replaces them. On top of the last one's, the clock would move on with every file.
  for (const [name, value] of Object.entries(replaced)) {
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })
  }
  Date.now = now
}

function noteTimers(): NodeJS.Timeout[] {
  const noted: NodeJS.Timeout[] = []
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const set = globalThis[name] as (...args: unknown[]) => NodeJS.Timeout
    const setAndNote = (...args: unknown[]) => {
      const timer = set(...args)
      noted.push(timer)
      return timer
    }
    Reflect.set(globalThis, name, Object.assign(setAndNote, set))
  }
  return noted
}
