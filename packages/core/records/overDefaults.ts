import { fieldsOf } from './readFields.ts'

/** Returns the defaults, with each field replaced by the given one if that has the same type. A number must be finite. */
export function overDefaults<Settings extends Record<string, number | boolean>>(
  defaults: Readonly<Settings>,
  given: unknown,
): Settings {
  const fields = fieldsOf(given)
  const entries = Object.entries(defaults).map(([name, fallback]) => {
    const value = fields[name]
    const fits = typeof fallback === 'number' ? Number.isFinite(value) : typeof value === 'boolean'
    return [name, fits ? value : fallback]
  })
  return Object.fromEntries(entries) as Settings
}
