const FLASH_MEMORY_MS = 600

interface PriceFlash {
  direction: 'up' | 'down' | null
  /** Tells one flash from the next in the same direction. */
  serial: number
}

const NO_FLASH: PriceFlash = { direction: null, serial: 0 }

/** Marks the changes of the prices on the screen. A flash ends by the clock, so its end costs no render. */
export class PriceFlashes {
  private readonly byKey = new Map<string, { price: number; flash: PriceFlash; changedAt: number }>()
  private serial = 0
  private isInitialized = false

  /** Nothing flashes before this, so that the first fill of the list is calm. */
  markInitialized(): void {
    this.isInitialized = true
  }

  getFlash(key: string, price: number | null | undefined): PriceFlash {
    if (typeof price !== 'number') return NO_FLASH
    const last = this.byKey.get(key)
    if (last?.price === price) return Date.now() - last.changedAt < FLASH_MEMORY_MS ? last.flash : NO_FLASH
    const flash: PriceFlash =
      last && this.isInitialized ? { direction: price > last.price ? 'up' : 'down', serial: ++this.serial } : NO_FLASH
    this.byKey.set(key, { price, flash, changedAt: Date.now() })
    return flash
  }

  /** A row that leaves the screen calls this, or it would flash when it is scrolled back. */
  forget(key: string): void {
    this.byKey.delete(key)
  }
}
