// Makes one change of several that belong together, and finds those that contradict one another.
import type { ActionOf, RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import { AVERAGES } from './words/Word.ts'

type PlainColors = ActionOf<'priceColors'> & { colors: object }

const isPlainColors = (action: ActionOf<'priceColors'>): action is PlainColors => typeof action.colors === 'object'

/** "Put AAPL and BTC into it" is one change of the watchlist, and "up red, down green" one of the colors. */
export function withJoined(actions: readonly RequestedAction[]): RequestedAction[] {
  const joined: RequestedAction[] = []
  for (const action of actions) {
    const last = joined.at(-1)
    if (last?.kind === 'draw' && action.kind === 'setDrawings' && isOneOf(action, last)) {
      joined.splice(-1, 1, ...drawnWith(action, last))
      continue
    }
    if (last?.kind === 'addIndicator' && action.kind === 'setIndicator' && opensWith(action, last)) {
      joined[joined.length - 1] = action
      continue
    }
    const isSame =
      last && 'group' in last && 'group' in action && last.kind === action.kind && last.group === action.group
    if (last?.kind === 'priceColors' && action.kind === 'priceColors' && isPlainColors(last) && isPlainColors(action))
      joined[joined.length - 1] = { ...last, colors: { ...last.colors, ...action.colors } }
    else if (last && areAlike(last, action)) {
      const numbers = [...last.numbers!, ...(action as AveragesAction).numbers!]
      joined[joined.length - 1] = { ...last, numbers }
    } else if (last && areSameAlerts(last, action)) {
      joined[joined.length - 1] = { ...last, prices: [...last.prices!, ...(action as AlertsAction).prices!] }
    } else if (isSame && 'instrumentIds' in last && 'instrumentIds' in action) {
      const instrumentIds = [...(last.instrumentIds ?? []), ...(action.instrumentIds ?? [])]
      joined[joined.length - 1] = { ...last, instrumentIds }
    } else joined.push(action)
  }
  return joined
}

/** "Add Bollinger bands with a deviation of 2.5" opens them so. */
function opensWith({ indicatorId, params }: ActionOf<'setIndicator'>, added: ActionOf<'addIndicator'>): boolean {
  const isPlain = !added.numbers && !added.look && !added.pane
  return params !== undefined && indicatorId === added.indicatorId && isPlain
}

/** "Draw lines at 1700 and 1800, and make the 1800 one red" */
function isOneOf({ price }: ActionOf<'setDrawings'>, { type, prices = [] }: ActionOf<'draw'>): boolean {
  return type === 'horizontalLine' && prices.some((one) => one === price)
}

function drawnWith({ price, look }: ActionOf<'setDrawings'>, drawn: ActionOf<'draw'>): ActionOf<'draw'>[] {
  const others = drawn.prices!.filter((one) => one !== price)
  const one = { ...drawn, prices: [price!], look: { ...drawn.look, ...look } }
  return others.length > 0 ? [{ ...drawn, prices: others }, one] : [one]
}

/** "Add the RSI, ah, not the RSI but the CCI" leaves an RSI that was there. */
export function withoutTakenBack(actions: readonly RequestedAction[]): RequestedAction[] {
  const key = (action: RequestedAction) => JSON.stringify({ ...action, kind: '', quote: '' })
  const isTakenBack = (action: RequestedAction, at: number) => {
    const [kind, others] =
      action.kind === 'addIndicator'
        ? ['removeIndicator', actions.slice(at + 1)]
        : action.kind === 'removeIndicator'
          ? ['addIndicator', actions.slice(0, at)]
          : ['', []]
    return others.some((other) => other.kind === kind && key(other) === key(action))
  }
  return actions.filter((action, at) => !isTakenBack(action, at))
}

/** 다우 이론 표시 꺼줘, cut at the wrong place, shows it and hides it. */
export function contradict(actions: readonly RequestedAction[]): boolean {
  const plain = actions.map((action) => JSON.stringify({ ...action, quote: '', isShown: undefined }))
  return new Set(plain).size < plain.length
}

type AveragesAction = ActionOf<'addIndicator'> | ActionOf<'removeIndicator'>

/** "The 5-day line and the 10-day line" are of one indicator. */
function areAlike(one: RequestedAction, other: RequestedAction): one is AveragesAction {
  const isOfAverages = (action: RequestedAction) =>
    'numbers' in action && action.numbers && 'indicatorId' in action && AVERAGES.has(action.indicatorId)
  const plain = (action: RequestedAction) => JSON.stringify({ ...action, numbers: undefined, quote: '' })
  const isKind = one.kind === 'addIndicator' || one.kind === 'removeIndicator' || one.kind === 'hideIndicator'
  return isKind && Boolean(isOfAverages(one) && isOfAverages(other)) && plain(one) === plain(other)
}

type AlertsAction = ActionOf<'removeAlerts' | 'pauseAlerts' | 'resumeAlerts'>

/** "Delete the alert at 2100 and the one at 2200" */
function areSameAlerts(one: RequestedAction, other: RequestedAction): one is AlertsAction {
  const plain = (action: RequestedAction) => JSON.stringify({ ...action, prices: undefined, quote: '' })
  const haveBoth = 'prices' in one && 'prices' in other && one.prices && other.prices
  return /^(?:remove|pause|resume)Alerts$/.test(one.kind) && Boolean(haveBoth) && plain(one) === plain(other)
}

export function distinct(actions: readonly RequestedAction[]): RequestedAction[] {
  const texts = actions.map((action) => JSON.stringify({ ...action, quote: '' }))
  return actions.filter((_, place) => texts.indexOf(texts[place]!) === place)
}
