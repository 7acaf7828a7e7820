// What the last answer has done, in the form in which a clause names it. "It", "and BOLL" and "no, 50" are about that.
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Detail } from './things/AskedThing.ts'
import type { ClauseThing } from './clauses/Clause.ts'
import type { Role, ThingKind } from './words/Word.ts'

/**
 * One action of the last answer, as `beginText` in readRequest.ts takes it: the things become what
 * "it" may mean, and the verb of the last one is kept beside them.
 */
export interface Remembered {
  /**
   * `beginText` compares it with "remove": such things are passed over as long as the answer holds
   * any with another verb. After removeIndicator RSI and addIndicator CCI, "it" is CCI alone.
   */
  verb: string
  thing: ClauseThing
}

/**
 * No place in the new question. `nameAt` in readRequest.ts sees the negative start and returns the
 * value itself, where it would otherwise cut the name out of the text.
 */
const NOWHERE = { start: -1, end: -1 }

/** The user may have lines at the same prices. */
const BY_AGENT: Detail = { role: 'agents', value: '.', ...NOWHERE }

/**
 * The details are copied into a new array, so that the thing never shares its list with the
 * caller.
 */
function thing(kind: ThingKind, value = '.', details: readonly Detail[] = []): ClauseThing {
  return { kind, value, isOld: false, details: [...details], ...NOWHERE }
}

function named(role: Role, values: readonly string[] | undefined): Detail[] {
  return (values ?? []).map((value) => ({ role, value, ...NOWHERE }))
}

/**
 * Whatever is no number is dropped, so a missing price gives no detail at all. The figure stands
 * in `number`, and `value` is the same for each.
 */
function counted(numbers: readonly unknown[] | undefined): Detail[] {
  return (numbers ?? []).flatMap((number) =>
    typeof number === 'number' ? { role: 'number' as const, value: '#', number, ...NOWHERE } : [],
  )
}

/** Undefined for actions that nothing is said about afterwards. */
export function remembered(action: RequestedAction): Remembered | undefined {
  switch (action.kind) {
    case 'addIndicator':
    case 'setIndicator': {
      const verb = action.kind === 'addIndicator' ? 'add' : 'set'
      // A change that names no new numbers, such as one of colour, is still about the average with
      // the old ones. From 20 to 30, the new 30 is remembered.
      const numbers = action.numbers ?? ('old' in action ? action.old : undefined)
      return { verb, thing: thing('indicator', action.indicatorId, counted(numbers)) }
    }
    case 'removeIndicator':
    case 'hideIndicator': {
      const verb = action.kind === 'removeIndicator' ? 'remove' : 'hide'
      return { verb, thing: thing('indicator', action.indicatorId, counted(action.numbers)) }
    }
    case 'removeIndicators':
    case 'hideIndicators':
    case 'showIndicators':
      // The verb is the kind without its noun: removeIndicators gives "remove".
      return { verb: action.kind.replace('Indicators', ''), thing: thing('indicators') }
    case 'show':
      return { verb: 'show', thing: thing('instrument', action.instrumentId) }
    case 'timeframe':
      return { verb: 'change', thing: thing('timeframe', action.timeframe) }
    case 'type':
      return { verb: 'change', thing: thing('type', action.chartType) }
    case 'scale':
      return { verb: 'change', thing: thing('scale', action.scale) }
    case 'theme':
      return { verb: 'change', thing: thing('theme', action.brightness) }
    case 'volume':
      return { verb: action.isShown ? 'show' : 'hide', thing: thing('volume') }
    case 'display':
      return { verb: action.isShown ? 'show' : 'hide', thing: thing('switch', action.name) }
    case 'analysis':
      return { verb: action.isShown ? 'show' : 'hide', thing: thing('analysis', action.analysis) }
    case 'panel':
      return { verb: 'show', thing: thing('panel', action.panel) }
    case 'draw':
      return { verb: 'draw', thing: thing('drawing', action.type, [...counted(action.prices), BY_AGENT]) }
    case 'drawLevels':
      return { verb: 'draw', thing: thing('levels') }
    case 'moveDrawing':
      // The line is known by where it is now: moved from 2000 to 2010, it is remembered with 2010.
      return { verb: 'move', thing: thing('drawing', action.type ?? 'line', counted([action.to])) }
    case 'setDrawings':
    case 'removeDrawings':
    case 'hideDrawings':
    case 'showDrawings': {
      const verb = action.kind.replace('Drawings', '')
      return { verb, thing: thing('drawing', action.type ?? 'line', counted([action.price])) }
    }
    case 'alert': {
      const { condition, instrumentIds } = action
      // A condition without a price leaves only the instruments to know the alert by.
      const prices = 'price' in condition ? counted([condition.price]) : []
      return { verb: 'alert', thing: thing('alerts', '.', [...named('instrument', instrumentIds), ...prices]) }
    }
    case 'moveAlert':
      return {
        verb: 'move',
        thing: thing('alerts', '.', [...named('instrument', action.instrumentIds), ...counted([action.to])]),
      }
    case 'removeAlerts':
    case 'pauseAlerts':
    case 'resumeAlerts': {
      const details = [...named('instrument', action.instrumentIds), ...counted(action.prices)]
      return { verb: action.kind.replace('Alerts', ''), thing: thing('alerts', '.', details) }
    }
    case 'watch':
    case 'unwatch': {
      const verb = action.kind === 'watch' ? 'add' : 'remove'
      // With a group, the thing is the group and the instruments are left out. Its name has the
      // role that `groupOf` in readRequest.ts looks for.
      if (action.group) return { verb, thing: thing('group', '.', named('name', [action.group])) }
      return { verb, thing: thing('watchlist', '.', named('instrument', action.instrumentIds)) }
    }
    case 'createGroup':
    case 'renameGroup': {
      // After a renaming, the group is remembered by its new name.
      const name = action.kind === 'createGroup' ? action.group : action.name
      return { verb: 'create', thing: thing('group', '.', named('name', [name])) }
    }
    case 'startReplay':
    case 'playReplay':
    case 'pauseReplay':
    case 'stepReplay':
    case 'replaySpeed':
      // Pausing, stepping and a change of speed are all remembered alike, as the replay.
      return { verb: 'start', thing: thing('replay') }
    default:
      // `beginText` leaves these out, so they neither become "it" nor set the verb.
      return undefined
  }
}
