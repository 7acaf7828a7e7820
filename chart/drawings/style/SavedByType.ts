import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

export type DrawingSettingsKey =
  | 'drawing-style-defaults'
  | 'drawing-fib-level-defaults'
  | 'drawing-style-named-templates'

/** Where the user's saved looks are kept. */
export interface DrawingSettings {
  read(key: DrawingSettingsKey): unknown
  write(key: DrawingSettingsKey, value: Record<string, unknown>): void
  /** The listener gets the key that has changed, or none when all have, as with a change of user. */
  subscribe(listener: (key?: DrawingSettingsKey) => void): Release
}

/** One settings key that holds a value for each type of drawing. It is read when first needed, and after each change. */
export abstract class SavedByType<Value> extends Owner {
  private values: Map<string, Value> | undefined

  constructor(
    private readonly settings: DrawingSettings,
    private readonly key: DrawingSettingsKey,
  ) {
    super()
    this.own(settings.subscribe((changed = key) => changed === key && (this.values = undefined)))
  }

  /** Returns null for a stored value that is of no use. */
  protected abstract readValue(stored: unknown): Value | null

  get(type: string): Value | undefined {
    return this.all().get(type)
  }

  has(type: string): boolean {
    return this.all().has(type)
  }

  /** Puts an earlier value back, or none. An undo step may do so long after its chart has gone, so all is read anew. */
  restore(type: string, value: Value | undefined): void {
    this.values = undefined
    if (value === undefined) this.clear(type)
    else this.set(type, value)
  }

  clear(type: string): void {
    if (this.all().delete(type)) this.write()
  }

  protected set(type: string, value: Value): void {
    this.all().set(type, value)
    this.write()
  }

  private write(): void {
    this.settings.write(this.key, Object.fromEntries(this.all()))
  }

  private all(): Map<string, Value> {
    return (this.values ??= new Map(
      Object.entries(fieldsOf(this.settings.read(this.key))).flatMap(([type, stored]) => {
        const value = this.readValue(stored)
        return value === null ? [] : [[type, value] as const]
      }),
    ))
  }
}
