import { useEffect, useRef, useState } from 'react'
import { findSymbol } from '#app/start/duties/workspaceUpkeep.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { readSymbolFromUrl, removeSymbolFromUrl, writeSymbolToUrl } from '#packages/core/instruments/symbolInUrl.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { abortSymbolOpen, openingSymbolOf, openSymbolFromAddress } from '#state/workspace/symbols/openSymbol.ts'
import { normalizeRightPanelTab } from '#state/workspace/ui/uiSlice.ts'

const TAB_KEY = 'tab'
/** Somebody who steps through a list should not have to step back through all of it. */
const HISTORY_ENTRY_INTERVAL_MS = 1000
/** Longer than any instrument's code. */
const MAX_CODE_LENGTH = 64

type AddressSymbol = NonNullable<ReturnType<typeof readSymbolFromUrl>>

const log = createLogger('AddressSync')

/** Runs an `AddressSync` for each workspace that the page shows. */
export function useAddressSync(enabled: boolean): void {
  const userId = useAuthStore((state) => state.user?.id)
  const lastUserId = useRef<string>(undefined)
  useEffect(() => {
    if (!enabled) return undefined
    // What a user has left in the address is not meant for the next person. A guest who signs in is the same person.
    const isAnotherPerson = lastUserId.current !== undefined && lastUserId.current !== userId
    lastUserId.current = userId
    const sync = new AddressSync(isAnotherPerson ? 'workspace' : 'address')
    return () => sync.dispose()
  }, [enabled, userId])
}

/** The phone's shell has addresses of its own. It opens the instrument of a shared link once, and drops it from there. */
export function useSharedInstrument(enabled: boolean): void {
  // The shell changes the address when it first shows, which may be before this effect.
  const [named] = useState(() => readSymbolFromUrl(location))
  const isOpened = useRef(false)
  useEffect(() => {
    if (!enabled || !named || isOpened.current) return
    isOpened.current = true
    void openNamed(named)
  }, [enabled, named])
}

export async function openNamed(named: AddressSymbol): Promise<void> {
  const symbol = await findNamed(named)
  if (symbol) await openSymbolFromAddress(symbol)
}

/**
 * Keeps the main chart's instrument and the right panel's tab in the page's address, so that a reload, a shared link and
 * the back button restore them. A transient instrument, such as that of a new workspace, is not written.
 */
class AddressSync extends Owner {
  private lastEntryAt = -Infinity
  /**
   * The read of the address that counts, until the chart shows what it names. `symbol` is what it opens, which has its
   * history entry already. An answer for an earlier read is dropped.
   */
  private reading: { symbol?: StockInfo } | undefined
  /** What a new workspace shows by itself. It comes into the address when the user leaves it, for the way back. */
  private readonly first = useAppStore.getState().currentSymbol
  /** The main chart's instrument. While a question is on the chart, the one that was there before. */
  private lasting: StockInfo | null = null

  /** `leader` says which of the two holds at the start. */
  constructor(leader: 'address' | 'workspace') {
    super()
    if (leader === 'address') this.readAddress()
    else this.writeAddress()
    this.own(listen(window, 'popstate', () => this.readAddress()))
    this.own(useAppStore.subscribe((state, before) => this.followWorkspace(state, before)))
  }

  private followWorkspace(state: AppState, before: AppState): void {
    // While the workspace changes hands, its fields pass through values that nobody chose.
    if (!state.isStoreLoaded) return
    if (state.rightPanelActiveTab !== before.rightPanelActiveTab) writeTab(state.rightPanelActiveTab)
    const { currentSymbol: symbol, currentSymbolTransient } = state
    if (!symbol || currentSymbolTransient || (symbol === before.currentSymbol && !before.currentSymbolTransient)) return

    this.lasting = symbol
    const isNamed = isSameInstrument(symbol, this.reading?.symbol)
    const isNew = !isSameInstrument(symbol, before.currentSymbol) && !isNamed
    // The user's own choice wins over an address that is still being looked up.
    if (isNew) this.reading = undefined
    // Late details of what is still shown must not replace the address of what is about to be.
    if (this.isAhead() && !isNamed) return
    const address = writeSymbolToUrl(location, symbol)
    // After a question, the address still names the instrument that comes back.
    if (isNew && !isShown(address) && Date.now() - this.lastEntryAt >= HISTORY_ENTRY_INTERVAL_MS) {
      if (this.first && !readSymbolFromUrl(location)) replace(writeSymbolToUrl(location, this.first))
      history.pushState(null, '', address)
      this.lastEntryAt = Date.now()
    } else {
      replace(address)
    }
  }

  /** Whether the chart is still to follow the address. It no longer is when the user has opened something else. */
  private isAhead(): boolean {
    return this.reading !== undefined && (!this.reading.symbol || this.reading.symbol === openingSymbolOf(0))
  }

  private readAddress(): void {
    const { rightPanelActiveTab, setRightPanelActiveTab } = useAppStore.getState()
    const tab = new URLSearchParams(location.search).get(TAB_KEY)
    if (tab && normalizeRightPanelTab(tab)) setRightPanelActiveTab(tab)
    else writeTab(rightPanelActiveTab)

    if (this.reading?.symbol) abortSymbolOpen()
    this.lastEntryAt = -Infinity
    void this.open(readSymbolFromUrl(location), (this.reading = {}))
  }

  /** Ends by writing what the chart shows, so that an instrument that cannot be opened leaves the address. */
  private async open(named: AddressSymbol | null, read: { symbol?: StockInfo }): Promise<void> {
    const isCurrent = () => read === this.reading && !this.isDisposed
    try {
      const symbol = named && (await findNamed(named))
      if (!isCurrent()) return
      const result = symbol && addsToShown(symbol) ? await openSymbolFromAddress((read.symbol = symbol)) : undefined
      // Who stays with a question, rather than step back from it, keeps its address too.
      if (result === 'superseded' && !useAppStore.getState().replayTrainingGuard.active) return
    } catch (error) {
      log.warn('The instrument of the address could not be opened.', error)
    }
    if (!isCurrent()) return
    this.reading = undefined
    this.writeAddress()
  }

  private writeAddress(): void {
    const { currentSymbol, currentSymbolTransient, rightPanelActiveTab } = useAppStore.getState()
    if (!currentSymbolTransient) this.lasting = currentSymbol
    replace(this.lasting ? writeSymbolToUrl(location, this.lasting) : removeSymbolFromUrl(location))
    writeTab(rightPanelActiveTab)
  }
}

/**
 * The workspace's own record goes first, then what the address says. Where it names no type, the catalogue is asked, since
 * a code alone doesn't tell an index from a share.
 */
async function findNamed(named: AddressSymbol): Promise<StockInfo | undefined> {
  if (named.code.length > MAX_CODE_LENGTH) return undefined
  const { currentSymbol, watchlist } = useAppStore.getState()
  const fields = ['code', 'market', 'type', 'instrumentId'] as const
  const known = [currentSymbol, ...watchlist].find(
    (symbol) =>
      symbol?.code === named.code &&
      fields.every((field) => !named[field] || !symbol[field] || named[field] === symbol[field]),
  )
  if (known) return { ...named, ...known, name: known.name || (named.name ?? '') }
  const { market, type } = named
  if (market && type) return { name: '', ...named, market, type }
  const found = await findSymbol(toQualifiedCode(named), market)
  return found && { ...found, name: found.name || (named.name ?? '') }
}

function addsToShown(symbol: StockInfo): boolean {
  const { currentSymbol: shown, currentSymbolTransient } = useAppStore.getState()
  if (!shown || currentSymbolTransient || !isSameInstrument(symbol, shown)) return true
  return (['name', 'instrumentId', 'displaySymbol'] as const).some((field) => symbol[field] && !shown[field])
}

function writeTab(tab: string): void {
  const address = new URL(location.href)
  address.searchParams.set(TAB_KEY, tab)
  replace(address.href)
}

function replace(address: string): void {
  if (!isShown(address)) history.replaceState(history.state, '', address)
}

function isShown(address: string): boolean {
  return new URL(address, location.href).href === location.href
}
