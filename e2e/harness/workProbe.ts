// A probe for journeys about lost work. It makes, changes, deletes and lists things through the commands that the
// screens call. A thing of any kind is known by a serial number, and its whole content is another number.
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import type { CanvasDocument } from '#features/review/canvas/editor/saving/CanvasDocument.ts'
import { openDocument } from '#features/review/canvas/editor/saving/useCanvasAutosave.ts'
import { createCanvas } from '#features/review/canvas/home/createCanvas.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { newBlock } from '#packages/core/canvas/CanvasBlock.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { useAlertSyncStore } from '#features/alerts/rules/syncStatus.ts'
import { activeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { newScriptId } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

export interface TabView {
  code: string | undefined
  timeframe: string
  draft: number
}

/** A thing's name, which is `nameOf` its serial number unless the product has renamed it, and its content. */
type Entry = [name: string, content: number]

interface Kind {
  list(): Entry[] | Promise<Entry[]>
  /** These reject when the product tells the user that the change was not saved. */
  put: (serial: number, content: number) => unknown
  remove: (serial: number) => unknown
}

/** Each device has an instrument of its own, since two that draw on one end in a conflict by design. */
const DRAWN_ON = ['AAPL', 'MSFT', 'NVDA']
const ANSWER_POLL_MS = 300
/** No market gets there, so no alert fires. */
const ALERT_PRICE = 1_000_000

const workspace = useAppStore.getState
const drawings = useDrawingsStore.getState
const scripts = useScriptStore.getState
const alerts = useAlertStore.getState
const templates = IndicatorTemplatesStore.getState
const review = useReviewWorkspaceStore.getState
const skills = useSkillsStore.getState

const nameOf = (serial: number) => `W${serial}`
const codeOf = (content: number) => `//@version=5\nindicator("Work")\nplot(${content})`
const contentOfCode = (code: string) => Number(/plot\((\d+)\)/.exec(code)?.[1] ?? 0)
const scriptOf = (serial: number) => scripts().savedScripts.find(({ title }) => title === nameOf(serial))
const alertOf = (serial: number) => alerts().alerts.find(({ name }) => name === nameOf(serial))
const groupOf = (serial: number) => workspace().watchlistGroups.find(({ name }) => name === nameOf(serial))
const skillOf = (serial: number) => skills().skills.find(({ name }) => name === nameOf(serial))
const findCanvas = async (serial: number) =>
  (await reviewCanvasApi.list()).items.find(({ name }) => name === nameOf(serial))
const editedCanvases = new Set<CanvasDocument>()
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
      drawings().loadDrawingsForSymbol(DRAWN_ON[serial % DRAWN_ON.length], 'US')
      const id = nameOf(serial)
      const points = [1, 2].map((days) => ({ time: Date.now() - days * 86_400_000, price: content }))
      if (drawings().drawings.some((line) => line.id === id)) drawings().updateDrawing(id, { points })
      else drawings().addDrawing({ id, type: 'trendLine', points })
    },
    remove(serial) {
      drawings().loadDrawingsForSymbol(DRAWN_ON[serial % DRAWN_ON.length], 'US')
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

  /** On the watchlist of the day under review, each with its content as its note. */
  reviewed: {
    list: () =>
      activeWatchItems(review().workflowByDate[review().reviewDate]?.watchItems ?? []).map(({ symbol, note }) => [
        symbol,
        Number(note),
      ]),
    put(serial, content) {
      const item = { symbol: nameOf(serial), name: nameOf(serial), market: 'US', note: String(content) }
      if (KINDS.reviewed.list().some(([name]) => name === item.symbol))
        review().updateWatchItemNote(item.symbol, item.note)
      else review().upsertWatchItem(item)
    },
    remove: (serial) => review().removeWatchItem(nameOf(serial)),
  },

  skills: {
    list: () => skills().skills.map(({ name, text }) => [name, Number(text)]),
    put: (serial, content) => skills().save({ ...skillOf(serial), name: nameOf(serial), text: String(content) }),
    remove: (serial) => skills().remove(skillOf(serial)!.id),
  },

  /** The service has them, and pages read them each time. The content is in the text of the only block. */
  canvases: {
    async list() {
      const { items } = await reviewCanvasApi.list()
      const own = items.filter(({ name }) => /^W\d+$/.test(name))
      return own.map(({ name, blocks }) => [name, Number(blocks[0]!.prompt)])
    },
    async put(serial, content) {
      const known = await findCanvas(serial)
      const prompt = String(content)
      if (!known) {
        const draft = { name: nameOf(serial), blocks: [{ ...newBlock([], 'prompt'), prompt }] }
        return createCanvas(draft.name, { source: 'draft', presetId: null, draft })
      }
      const canvas = openDocument(known.id)
      editedCanvases.add(canvas)
      await canvas.refresh()
      canvas.edit((draft) => ({ ...draft, blocks: draft.blocks.map((block) => ({ ...block, prompt })) }))
      if (!(await canvas.save())) throw new Error(`Not saved: ${canvas.lastFailure()}`)
    },
    remove: async (serial) => reviewCanvasApi.remove((await findCanvas(serial))!.id),
  },

  /** Each is the question of a conversation of its own, which bears it as its title. */
  questions: {
    async list() {
      const { items } = await chartAgentApi.conversations()
      return items.map(({ title }) => [title, 0])
    },
    async put(serial) {
      const { agentController } = await import('#agent/panel/agentController.ts')
      const controller = agentController()
      const question = nameOf(serial)
      controller.open()
      controller.newConversation()
      controller.setQuestion(question)
      controller.submitTurn()
      const { getState } = controller.store
      do {
        await new Promise((resolve) => setTimeout(resolve, ANSWER_POLL_MS))
        // The panel offers a button for that when the answer has got lost.
        if (getState().unresolved && !getState().isPending) controller.lookForAnswer()
      } while (getState().isPending || getState().unresolved)
      if (getState().conversation.turns[0]?.question !== question) throw new Error(getState().error?.text())
    },
    async remove(serial) {
      const { items } = await chartAgentApi.conversations()
      await chartAgentApi.deleteConversation(items.find(({ title }) => title === nameOf(serial))!.conversationId)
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

/** The ledger loads with the first screen that shows it, for each user anew. */
let ledger: Promise<unknown> | undefined

/** Also says why, since the rules go their own way and have more than one reason to wait. */
function unsentAlerts(): string[] {
  const { summary, statusByClientId } = useAlertSyncStore.getState()
  if (summary.phase === 'synced') return []
  const waiting = [...statusByClientId.values()].filter(({ phase }) => phase !== 'synced')
  return [`alerts, ${JSON.stringify({ summary, waiting })}`]
}

/** The editor keeps trying to save them, also after it has said that it couldn't. In a conflict it waits for the user. */
function unsentCanvases(): string[] {
  const unsaved = [...editedCanvases].filter(({ isUnsaved, store }) => isUnsaved && !store.getState().conflict)
  return unsaved.map(({ store }) => `canvas ${store.getState().draft?.name}`)
}

const work = {
  isReady() {
    const hasWorkspace = workspace().isStoreLoaded && (workspace().isCloudSyncDone || !isSignedIn())
    const hasOthers = hasWorkspace && drawings().isLoaded && scripts().isLoaded && useAlertStore.persist.hasHydrated()
    const hasLedger = Object.keys(review().hydratedDates).length > 0
    if (hasOthers && !hasLedger)
      ledger ??= review()
        .hydrateFromCloud()
        .finally(() => (ledger = undefined))
    return hasOthers && hasLedger
  },

  list: async (kind: KindName): Promise<Entry[]> => KINDS[kind].list(),

  /** Without content, it deletes. Resolves to whether the page shows the change as saved. */
  async edit(kind: KindName, serial: number, content: number | undefined): Promise<boolean> {
    const { put, remove }: Kind = KINDS[kind]
    try {
      if (content !== undefined) await put(serial, content)
      else if ((await work.list(kind)).some(([name]) => name === nameOf(serial))) await remove(serial)
      return true
    } catch {
      return false
    }
  },

  state: () => [
    workspace().isCloudSyncDone,
    drawings().isLoaded,
    scripts().isLoaded,
    useAlertStore.persist.hasHydrated(),
    Object.keys(review().hydratedDates).length,
    review().cloudError,
  ],
  /** The main chart's indicators, which are a setting. */
  indicators: () => workspace().indicators.map(({ type }) => type),
  addIndicator: (type: string) => workspace().addIndicator(createIndicatorInstance(type)),

  /** What belongs to this tab alone: its main chart, and the text in its script editor. */
  view: (): TabView => ({
    code: workspace().currentSymbol?.code,
    timeframe: workspace().timeframe,
    draft: contentOfCode(scripts().currentCode),
  }),
  async show({ code = '', timeframe, draft }: TabView): Promise<void> {
    const stock = { code, name: code, market: 'US', type: 'stock' } as const
    await selectChartSymbol(stock, { chartIndex: 0, trusted: 'checked' })
    workspace().setTimeframe(timeframe)
    scripts().setCurrentCode(codeOf(draft))
  },

  /** What the page still has to tell the service. */
  unsent: () => [
    ...cloudSync.getCurrentDirtyKeys(),
    ...drawings().pendingDrawingSyncKeys,
    ...review().outbox.map(({ id }) => id),
    ...unsentAlerts(),
    ...unsentCanvases(),
  ],
}

export type WorkProbe = typeof work

Object.assign(window, { work })
