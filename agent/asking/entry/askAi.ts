import { isTrainingActive } from '#agent/asking/charts/agentChartState.ts'
import { t } from '#app/i18n/i18n.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openChartAgent } from './agentRequests.ts'
import type { AskAiOptions, AskEntry } from './AskAiOptions.ts'
import { askSceneOf, entryRouteFor, presetQuestionText } from './askScenes.ts'

/** The open menu of questions. */
export interface AskAiMenuState extends AskAiOptions {
  /** Another one for each opening. */
  openId: number
  values: NonNullable<AskAiOptions['values']>
}

let menu: AskAiMenuState | null = null
let openings = 0
let nextAnchor: AskAiOptions['anchor']
/** Says why the agent can take no question now, as only its panel knows. */
let describeUnavailability: (() => string | undefined) | undefined
const menuChanges = new Listeners<[]>('ask menu', createLogger('AskAi'))
onStartFresh(() => {
  menu = null
  nextAnchor = undefined
  describeUnavailability = undefined
  menuChanges.clear()
})

/** How every screen lets the user ask: the scene's menu offers its questions, or the question goes to the panel. */
export function openAskAi({ anchor, ...options }: AskAiOptions): void {
  const { scene, values = {}, prompt = '', intent, mentions, onDone } = options
  if (intent === undefined && askSceneOf(scene)?.opensMenu) {
    showMenu({ ...options, values, anchor: anchor ?? nextAnchor, openId: ++openings })
    nextAnchor = undefined
    return
  }
  const question = intent === undefined ? prompt : presetQuestionText(scene, intent, values, { prompt, mentions }).text
  askDirectly(question, options)
  onDone?.()
}

/** A button that asks notes where it stands, and the menu that it opens appears there. In CSS px of the window. */
export function setAskAiAnchor(anchor: AskAiOptions['anchor']): void {
  nextAnchor = anchor
}

export function provideAskUnavailability(describe: () => string | undefined): Release {
  describeUnavailability = describe
  return () => (describeUnavailability = undefined)
}

/** Why a scene can't be asked about now, as a text for the user. */
export function askAiSceneBlockedReason(scene: string): string | undefined {
  const workspace = useAppStore.getState()
  if (isTrainingActive(workspace)) return t('chartAgent.replay.trainingPaused')
  // Another screen knows prices that the replay has not shown yet. Patterns are found in the revealed bars alone.
  const isAboutNow = workspace.replayMode && !scene.startsWith('chart.') && scene !== 'patterns.card'
  return isAboutNow ? t('askAi.entry.duringReplay') : describeUnavailability?.()
}

export function getAskAiMenuState(): AskAiMenuState | null {
  return menu
}

export function subscribeAskAiMenu(listener: () => void): Release {
  return menuChanges.add(listener)
}

export function closeAskAiMenu(): void {
  showMenu(null)
}

function showMenu(next: AskAiMenuState | null): void {
  menu = next
  menuChanges.emit()
}

function askDirectly(prompt: string, options: AskAiOptions): void {
  const { mentions = [], targetSymbol, targetChartIndex, object } = options
  const route = entryRouteFor(options, options.intent ?? 'custom')
  const entry: AskEntry = withoutUndefined({ ...route, key: object })
  if (route.route === 'structure') openChartAgent({ kind: 'one-click', entry })
  else if (route.dispatch === 'direct') openChartAgent({ kind: 'ask', prompt, mentions, entry })
  else openChartAgent({ kind: 'prefill', prompt, mentions, targetSymbol, targetChartIndex, entry })
}
