// What runs first for each test file in Node.
import { vi } from 'vitest'
import './quickPasswords.ts'

/** What a process had before its first test file. */
const AT_FIRST = Symbol.for('kestrune.atFirst')
const shared = globalThis as { [AT_FIRST]?: { globals: Set<PropertyKey>; settings: NodeJS.ProcessEnv } }

/**
 * Test files follow one another in a process, since to start one for each takes twice as long. What a file has left in
 * modules, globals or settings goes before the next one begins, so nobody has to remember it.
 */
vi.resetModules()
shared[AT_FIRST] ??= { globals: new Set([...Reflect.ownKeys(globalThis), AT_FIRST]), settings: { ...process.env } }
const { globals, settings } = shared[AT_FIRST]
for (const name of Reflect.ownKeys(globalThis)) if (!globals.has(name)) Reflect.deleteProperty(globalThis, name)
for (const name of Object.keys(process.env)) if (!(name in settings)) delete process.env[name]
Object.assign(process.env, settings)
