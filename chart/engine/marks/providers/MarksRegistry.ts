import type { ChartClock } from '#chart/engine/context/ChartClock.ts'
import { Owner, release, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { ChartMark, MarksProvider } from './MarksProvider.ts'

const log = createLogger('MarksProvider')

/** After this long a silent provider counts as empty, so that it cannot hold up the others for ever. */
export const PROVIDER_TIMEOUT_MS = 10_000

type Query = Parameters<MarksProvider['getMarks']>

/** Holds the mark providers of one chart, and asks all enabled ones at once. */
export class MarksRegistry extends Owner {
  private readonly providers = new Map<string, MarksProvider>()
  private readonly disabled = new Set<string>()
  /** A pan asks again and again, so a provider that keeps failing is logged only the first time. */
  private readonly failing = new Set<string>()
  private readonly timers = new Set<Release>()

  constructor(private readonly clock: Pick<ChartClock, 'setTimer'>) {
    super()
    this.own(() => {
      for (const cancel of this.timers) cancel()
      for (const id of this.providers.keys()) this.unregister(id)
      this.disabled.clear()
    })
  }

  /** Adds a provider. One with the same id is replaced, but not disposed of. */
  register(provider: MarksProvider): void {
    this.providers.set(provider.id, provider)
    if (provider.defaultEnabled === false) this.disabled.add(provider.id)
  }

  unregister(id: string): void {
    const provider = this.providers.get(id)
    if (!provider) return
    release(() => provider.dispose?.())
    this.providers.delete(id)
    this.disabled.delete(id)
  }

  setEnabled(id: string, enabled: boolean): void {
    if (enabled) this.disabled.delete(id)
    else this.disabled.add(id)
  }

  /** Returns the enabled providers, highest priority first. */
  getEnabledProviders(): MarksProvider[] {
    return [...this.providers.values()]
      .filter(({ id }) => !this.disabled.has(id))
      .sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0))
  }

  getAllProviders(): (MarksProvider & { enabled: boolean })[] {
    return [...this.providers.values()].map((provider) => ({ ...provider, enabled: !this.disabled.has(provider.id) }))
  }

  /** Queries all enabled providers. It never rejects: a provider that fails contributes no marks. */
  async queryAll(...query: Query): Promise<ChartMark[]> {
    const answers = await Promise.all(this.getEnabledProviders().map((provider) => this.ask(provider, query)))
    return answers.flat()
  }

  private async ask(provider: MarksProvider, query: Query): Promise<readonly ChartMark[]> {
    let cancel: Release = () => {}
    const silence = new Promise<never>((_, reject) => {
      cancel = this.clock.setTimer(() => reject(new Error('No answer in time')), PROVIDER_TIMEOUT_MS)
    })
    this.timers.add(cancel)
    try {
      const marks = [...(await Promise.race([provider.getMarks(...query), silence]))]
      this.failing.delete(provider.id)
      return marks
    } catch (error) {
      if (!this.failing.has(provider.id) && !this.isDisposed) log.warn(`${provider.id} gave no marks:`, error)
      this.failing.add(provider.id)
      return []
    } finally {
      cancel()
      this.timers.delete(cancel)
    }
  }
}
