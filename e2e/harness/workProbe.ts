// A probe for journeys about lost work. It makes, changes, deletes and lists things through the commands that the
// screens call. A thing of any kind is known by a serial number, and its whole content is another number.
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { useAlertSyncStore } from '#features/alerts/rules/syncStatus.ts'
import { newScriptId } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

interface Kind {
  /** Each thing's name, which is `nameOf` its serial number unless the product has renamed it, and its content. */
  list(): [name: string, content: number][]
  /** These reject when the product tells the user that the change was not saved. */
  put: (serial: number, content: number) => unknown
  remove: (serial: number) => unknown
}

/** Even and odd lines lie on different instruments, since two devices that draw on one end in a conflict by design. */
const DRAWN_ON = ['AAPL', 'MSFT']
/** No market gets there, so no alert fires. */
const ALERT_PRICE = 1_000_000

const workspace = useAppStore.getState
const drawings = useDrawingsStore.getState
const scripts = useScriptStore.getState
const alerts = useAlertStore.getState
const templates = IndicatorTemplatesStore.getState
const review = useReviewWorkspaceStore.getState

const nameOf = (serial: number) => `W${serial}`
const codeOf = (content: number) => `//@version=5\nindicator("Work")\nplot(${content})`
const contentOfCode = (code: string) => Number(/plot\((\d+)\)/.exec(code)?.[1] ?? 0)
const scriptOf = (serial: number) => scripts().savedScripts.find(({ title }) => title === nameOf(serial))
const alertOf = (serial: number) => alerts().alerts.find(({ name }) => name === nameOf(serial))
const groupOf = (serial: number) => workspace().watchlistGroups.find(({ name }) => name === nameOf(serial))
const templateOf = (serial: number) => templates().templates.find(({ name }) => name === nameOf(serial))

const KINDS = {
  watchlist: {
    list: () => workspace().watchlist.flatMap(({ code }) => (/^W\d+$/.test(code) ? [[code, 0]] : [])),
    put(serial) {
      const stock = { code: nameOf(serial), name: `Company ${serial}`, market: 'US', type: 'stock' } as const
      return new Promise((onComplete) => workspace().addToWatchlist(stock, undefined, { onComplete }))
    },
    // A removal that the service misses waits in the outbox, and the user is told that it will follow.
    remove: (serial) => workspace().removeFromWatchlist(nameOf(serial)),
  },

  groups: {
    list: () => workspace().watchlistGroups.map(({ name }) => [name, 0]),
    put: (serial) => workspace().addWatchlistGroup(nameOf(serial)),
    remove: (serial) => workspace().removeWatchlistGroup(groupOf(serial)!.id),
  },

  lines: {
    list: () =>
      Object.values(drawings().drawingsMap).flatMap((list) =>
        list.map(({ id, points }): [string, number] => [id, points[0]!.price]),
      ),
    put(serial, content) {
      drawings().loadDrawingsForSymbol(DRAWN_ON[serial % 2], 'US')
      const id = nameOf(serial)
      const points = [1, 2].map((days) => ({ time: Date.now() - days * 86_400_000, price: content }))
      if (drawings().drawings.some((line) => line.id === id)) drawings().updateDrawing(id, { points })
      else drawings().addDrawing({ id, type: 'trendLine', points })
    },
    remove(serial) {
      drawings().loadDrawingsForSymbol(DRAWN_ON[serial % 2], 'US')
      drawings().removeDrawing(nameOf(serial))
    },
  },

  scripts: {
    list: () => scripts().savedScripts.map(({ title, code }) => [title, contentOfCode(code)]),
    put: (serial, content) =>
      new Promise((onPersist) => {
        const known = scriptOf(serial)
        const code = codeOf(content)
        if (known) return scripts().updateScript(known.id, { code }, { onPersist })
        const times = { createdAt: Date.now(), updatedAt: Date.now() }
        const script = { id: newScriptId(), title: nameOf(serial), code, ...times }
        scripts().addScript({ ...script, kind: 'indicator', language: 'pine' }, { write: { onPersist } })
      }),
    remove: (serial) => new Promise((onPersist) => scripts().removeScript(scriptOf(serial)!.id, { onPersist })),
  },

  alerts: {
    list: () => alerts().alerts.map(({ name, value }) => [name, value - ALERT_PRICE]),
    put(serial, content) {
      const known = alertOf(serial)
      const value = ALERT_PRICE + content
      if (known) alerts().updateAlert(known.id, { value })
      else alerts().addAlert({ name: nameOf(serial), code: '600519.SH', type: 'price_above', value })
    },
    remove: (serial) => alerts().removeAlert(alertOf(serial)!.id),
  },

  templates: {
    list: () => templates().templates.map(({ name }) => [name, 0]),
    put: (serial) =>
      templates().saveTemplate(nameOf(serial), {
        indicators: [{ type: 'MACD', params: {}, style: { colors: [], lineWidth: 1 } }],
      }),
    remove: (serial) => templates().deleteTemplate(templateOf(serial)!.id),
  },

  /** Each has one purchase, whose price is its content. */
  holdings: {
    list: () =>
      review().holdings.flatMap(({ name, trades, deletedAt }) => (deletedAt ? [] : [[name, trades[0]?.price ?? 0]])),
    put(serial, content) {
      const name = nameOf(serial)
      const known = review().holdings.find((holding) => holding.name === name)
      const trade = { id: 't-1', side: 'buy' as const, date: '2026-01-05', price: content, quantity: 100 }
      review().upsertHolding({
        id: known?.id,
        symbol: '600519.SH',
        name,
        market: 'SH',
        trades: [trade],
        deletedAt: null,
      })
    },
    remove: (serial) => review().deleteHolding(review().holdings.find(({ name }) => name === nameOf(serial))!.id),
  },

  deposits: {
    list: () => review().capitalLedger.map(({ note = '', amount }) => [note, amount]),
    put(serial, content) {
      KINDS.deposits.remove(serial)
      review().addCapital(content, nameOf(serial))
    },
    remove(serial) {
      const known = review().capitalLedger.find(({ note }) => note === nameOf(serial))
      if (known) review().deleteCapitalEntry(known.id)
    },
  },

  /** The unsaved text in the script editor. There is always exactly one, with the serial number 0. */
  draft: {
    list: () => [[nameOf(0), contentOfCode(scripts().currentCode)]],
    put: (_, content) => scripts().setCurrentCode(codeOf(content)),
    remove: () => scripts().setCurrentCode(codeOf(0)),
  },
} satisfies Record<string, Kind>

export type KindName = keyof typeof KINDS

/** The ledger loads with the first screen that shows it. */
let ledger: Promise<boolean> | undefined

const work = {
  isReady() {
    const hasOthers =
      workspace().isCloudSyncDone && drawings().isLoaded && scripts().isLoaded && useAlertStore.persist.hasHydrated()
    if (hasOthers) ledger ??= review().hydrateFromCloud()
    return hasOthers && Object.keys(review().hydratedDates).length > 0
  },

  list: (kind: KindName): [string, number][] => KINDS[kind].list(),

  /** Without content, it deletes. Resolves to whether the page shows the change as saved. */
  async edit(kind: KindName, serial: number, content: number | undefined): Promise<boolean> {
    const { put, remove }: Kind = KINDS[kind]
    const isGone = !work.list(kind).some(([name]) => name === nameOf(serial))
    if (isGone && content === undefined) return true
    const outcome = content === undefined ? remove(serial) : put(serial, content)
    const [{ status }] = await Promise.allSettled([outcome])
    return status === 'fulfilled'
  },

  /** The main chart's indicators, which are a setting. */
  indicators: () => workspace().indicators.map(({ type }) => type),
  addIndicator: (type: string) => workspace().addIndicator(createIndicatorInstance(type)),

  /** What the page still has to tell the service. */
  unsent: () => [
    ...cloudSync.getCurrentDirtyKeys(),
    ...drawings().pendingDrawingSyncKeys,
    ...review().outbox.map(({ id }) => id),
    ...(useAlertSyncStore.getState().summary.phase === 'synced' ? [] : ['alerts']),
  ],
}

export type WorkProbe = typeof work

Object.assign(window, { work })
