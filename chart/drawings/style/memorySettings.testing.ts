/*
 * Holds drawing settings in a plain object for tests. A write puts a JSON copy into the very
 * object passed in, then calls the listeners at once.
 */
import type { DrawingSettings, DrawingSettingsKey } from './SavedByType.ts'

export function memorySettings(stored: Partial<Record<DrawingSettingsKey, unknown>> = {}): DrawingSettings {
  const listeners = new Set<(key: DrawingSettingsKey) => void>()
  return {
    read: (key) => stored[key],
    write(key, value) {
      stored[key] = JSON.parse(JSON.stringify(value))
      for (const listener of listeners) listener(key)
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
