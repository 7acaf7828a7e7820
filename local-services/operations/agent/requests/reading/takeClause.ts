// Finds out what each clause of a text asks for, with what was said before it: "make it red", "and the MACD".
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Spoken } from './things/AskedThing.ts'
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { corrected, isNumber, isOneOfSeveral } from './corrected.ts'
import { thingsOf } from './thingsOf.ts'
import { verbOf } from './verbOf.ts'
import { withoutTakenBack } from './joinedActions.ts'
import { takesAway } from './kept.ts'
import { averagesKept } from './others.ts'
import { chartMeant, NO_THING, type Memory, type TextSoFar } from './TextSoFar.ts'
import { actionsOfThings } from './actionsOfThings.ts'
import { ADDING, CHANGING, SHOWING, TAKING_AWAY } from './words/verbs.ts'
import { takes } from './things/things.ts'
import { CHOICES, has, type Role, type ThingKind } from './words/Word.ts'

/** "Show me the weekly RSI" may ask for the chart and for a figure. */
const MAY_ASK = new Set([undefined, 'show', 'see', 'want', 'open'])

const OF_THEM = new Set<Role>(['it', 'both', 'all'])

/** Adds what a clause asks for, or what of it wasn't understood. */
export function takeClause(soFar: TextSoFar, given: Clause, at: number, quote: string): void {
  const { done, memory } = soFar
  const clause = meantBehind(soFar, given, at)
  if (clause.kind === 'unclear') return takeUnclear(soFar, clause, quote)
  soFar.charts = chartsOf(soFar, clause, at)
  const isCorrection = clause.words[0]!.isCorrection === true
  // "Add the RSI, no, the MACD"
  const takenBack = isCorrection || clause.kind === 'taken back' ? done.pop() : undefined
  if (clause.kind !== 'do' || isTopic(clause, soFar.clauses[at + 1])) {
    if (clause.things.length > 0) soFar.memory = { ...memory, things: wished(clause) }
    return
  }
  const asked = askedBy(soFar, clause, at, takenBack !== undefined)
  const isOfLastAnswer = isCorrection && !takenBack && at === 0
  const isIncomplete = clause.things.length === 0 || (clause.verb === undefined && asked.verb !== undefined)
  if (at === 0 && memory.things.length > 0 && (isOfLastAnswer || isIncomplete)) soFar.restsOnBefore = true
  const correction = isOfLastAnswer ? corrected(clause, memory, quote, soFar.spoken) : undefined
  const isMoved = clause.things.length === 0 && CHANGING.has(asked.verb)
  // "Draw a line at 1900" and then "bring it back": nothing is gone.
  const isThere = clause.verb === 'restore' && (memory.verb === undefined || ADDING.has(memory.verb))
  // "Swap them" doesn't say into what.
  const hasNoGoal = isMoved && clause.verb === 'change' && clause.details.every(({ role }) => OF_THEM.has(role))
  const isOneOf = isMoved && isOneOfSeveral(clause.details, memory.things)
  const isOpen = isThere || hasNoGoal || correction === 'unclear' || isOneOf
  const wanted = isOpen ? undefined : (correction ?? actionsOfThings(soFar, asked.things, asked.verb, quote))
  const actions = wanted && onItsChart(wanted, clause, soFar.spoken)
  const isOfUnknown = soFar.isListOpen && actions?.some(namesNoShare)
  if (!isOfUnknown && isMeant(soFar, clause, at, { ...asked, actions })) {
    const all = withoutTakenBack([...(takenBack?.actions ?? []), ...actions!])
    done.push({ actions: all.filter((one) => actions!.includes(one)), clause })
  } else soFar.unclear.push(quote)
  if (mayAsk(clause, asked)) soFar.mayAsk.push(quote)
  // Nothing is said of an undo: "undo the colour change".
  if (asked.things.every(({ kind }) => kind !== 'undo')) soFar.memory = asked
  remember(soFar.spoken, asked.things, actions)
}

/** Those that the clause names, or that hold for it from before. */
function chartsOf({ charts, chartBefore }: TextSoFar, { kind, places, things, words }: Clause, at: number) {
  const isWish = kind === 'keep' || kind === 'forbid'
  if (places.length > 0) return isWish ? charts : places.map(chartMeant)
  // "Show bitcoin on the right", "make it weekly"
  const isOfChart = things.length > 0 && things.every((thing) => CHOICES.has(thing.kind) && thing.kind !== 'grid')
  return at === 0 && isOfChart && chartBefore && !has(words, 'both') ? [{ chartId: chartBefore }] : charts
}

/** "The silver chart to 4h" changes the other chart that shows silver, if there is one. */
function onItsChart(
  actions: readonly RequestedAction[],
  { words }: Clause,
  { otherIds }: Spoken,
): readonly RequestedAction[] {
  const named = words.find(({ role }, at) => role === 'instrument' && words[at + 1]?.role === 'chart')?.value
  if (named === undefined || !otherIds.includes(named) || actions.length < 2) return actions
  return actions.flatMap((action) => {
    return action.kind === 'show' && action.instrumentId === named ? [] : { ...action, charts: [{ showing: named }] }
  })
}

const namesNoShare = (action: RequestedAction) =>
  /^(?:watch|unwatch|reorder)$/.test(action.kind) && !('instrumentIds' in action && action.instrumentIds)

/** What is to stay is only named: of "don't delete the AAPL alert", the instrument says which alert. */
function wished({ verb, things }: Clause): ClauseThing[] {
  const ownerOf = ({ kind }: ClauseThing) =>
    things.find((other) => other.kind !== kind && takes(other.kind, verb, kind))
  return things.flatMap((thing) => {
    if (ownerOf(thing)) return []
    const own = things.filter((other) => ownerOf(other) === thing)
    const details = own.map(({ kind, value, number, start, end }) => ({
      role: kind,
      value,
      number: number!,
      start,
      end,
    }))
    return { ...thing, details: [...thing.details, ...details] }
  })
}

/** The clause as it is meant behind what was said before. */
function meantBehind({ clauses, done, memory }: TextSoFar, clause: Clause, at: number): Clause {
  if (isAboutAlerts(clause) && done.every(({ actions }) => actions.every(takesAway))) return withVerb(clause)
  if (done.length === 0 && isBroughtBack(clause, clauses[at - 1], memory))
    return { ...clause, kind: 'do', verb: 'show' }
  // 加KDJ和CCI，不对，只要CCI
  if (clause.kind === 'only' && clause.words[0]!.isCorrection && done.length > 0)
    return { ...clause, kind: 'do', verb: ADDING.has(memory.verb) ? memory.verb : 'only' }
  const isOfNumber = clause.things.length === 0 && clause.details.length > 0 && clause.details.every(isNumber)
  if (clause.verb !== 'without' || !isOfNumber) return clause
  // 200日的不要 takes that one away, and "no 2250" sets a price right.
  if (!isNumber(clause.words.at(-1)!)) return { ...clause, verb: 'remove' }
  return { ...clause, verb: undefined, words: clause.words.map((word) => ({ ...word, isCorrection: true })) }
}

/** What a clause is about and what is to become of it, with what was said before. */
function askedBy(soFar: TextSoFar, clause: Clause, at: number, isCorrection: boolean): Memory {
  const { done, memory } = soFar
  const averages = averagesKept(clause, soFar.clauses[at - 1])
  if (averages) return { verb: 'set', things: [averages] }
  const verb = verbOf(soFar, clause, at, isCorrection)
  const asked = inPlace(memory, { verb, things: thingsOf(soFar, clause, verb, at) })
  // "Put one at 2050" brings nothing back.
  const isNew = clause.details.some(isNumber)
  const isBack = clause.things.length === 0 && !isNew && (SHOWING.has(verb) || ADDING.has(verb))
  // "Pause my alerts", "turn them back on"
  if (isBack && memory.verb === 'pause') return { verb: 'resume', things: asked.things }
  // "Remove all indicators", "put them back"
  const isGone =
    TAKING_AWAY.has(memory.verb) && memory.verb !== 'hide' && asked.things.some(({ kind }) => LOST.has(kind))
  if (isBack && isGone) return { verb: 'undo', things: [{ ...NO_THING, kind: 'undo' }] }
  // "Cancel the alert at 2100, make it 2200"
  const hasEnded = TAKING_AWAY.has(memory.verb) || memory.verb === 'pause' || memory.verb === 'without'
  const isNoLonger = ({ kind, value, isOld }: ClauseThing) =>
    isOld && clause.verb === undefined && memory.things.some((thing) => thing.kind === kind && thing.value === value)
  // RSIを追加、あ、RSIじゃなくてCCI: what was asked for just now isn't to be removed.
  const isInstead = done.length > 0 && asked.things.some(isNoLonger)
  const meant = isInstead ? { verb: memory.verb, things: asked.things.filter((thing) => !isNoLonger(thing)) } : asked
  if (isInstead) done.pop()
  if (meant.verb === 'change' && clause.things.length === 0 && hasEnded) done.pop()
  return meant
}

/** Whether a clause asks for something, or only names it: AAPL不看了，从自选里去掉. */
function isMeant(
  soFar: TextSoFar,
  clause: Clause,
  at: number,
  { verb, things, actions }: Memory & { actions: readonly RequestedAction[] | undefined },
): boolean {
  const isNaming = at < soFar.clauses.length - 1 && things.some(({ kind }) => kind === 'instrument')
  return actions !== undefined && (actions.length > 0 || isNaming) && !mayTell(soFar, clause, verb, at)
}

function mayAsk({ words, places }: Clause, { verb, things }: Memory): boolean {
  // "Weekly please", "the right one weekly"
  const isTold = verb === 'want' || (places.length > 0 && things.length > 0)
  const isChosen = isTold && things.every(({ kind }) => CHOICES.has(kind))
  return !isChosen && (MAY_ASK.has(verb) || !has(words, 'verb'))
}

/** "Draw a line, no alert needed" asks for none, and "no alerts, please" ends them. */
function isAboutAlerts({ kind, verb, details }: Clause): boolean {
  return kind === 'forbid' && details.every(({ role }) => role === 'all') && (verb === 'alert' || verb === 'needless')
}

/** "Hide the volume", "actually, keep it" */
function isBroughtBack({ kind, words, things }: Clause, before: Clause | undefined, memory: Memory): boolean {
  const isSame = (thing: ClauseThing) =>
    memory.things.some((last) => last.kind === thing.kind && last.value === thing.value)
  const isCorrection = words[0]!.isCorrection === true || before?.kind === 'taken back'
  return kind === 'keep' && isCorrection && TAKING_AWAY.has(memory.verb) && things.every(isSame)
}

function withVerb(clause: Clause): Clause {
  return { ...clause, kind: 'do', verb: clause.verb === 'alert' ? 'pause' : 'remove' }
}

/** What only an undo brings back. */
const LOST = new Set<ThingKind>(['indicators', 'drawing', 'drawings'])

/** 自选里把AAPL拿掉，换成纳指 puts another one on the list. */
function inPlace({ verb: before, things: [last] }: Memory, now: Memory): Memory {
  const areInstruments = now.things.length > 0 && now.things.every(({ kind }) => kind === 'instrument')
  if (now.verb !== 'change' || !TAKING_AWAY.has(before) || last?.kind !== 'watchlist' || !areInstruments) return now
  const details = now.things.map(({ value, start, end }) => ({ role: 'instrument' as const, value, start, end }))
  return { verb: 'add', things: [{ ...last, details }] }
}

function takeUnclear(soFar: TextSoFar, { words }: Clause, quote: string): void {
  // Of "add the RSI, no, the foobar", nothing is left.
  if (words[0]!.isCorrection) soFar.done.pop()
  if (words.every(({ value }) => value === '?')) soFar.isDoubted = true
  else soFar[has(words, 'unknown') || has(words, 'strange') ? 'unknown' : 'unclear'].push(quote)
}

/** "The volume profile, turn it on", "watchlist: add AAPL" */
function isTopic({ verb, things }: Clause, next: Clause | undefined): boolean {
  if (verb !== undefined || things.length === 0 || !next) return false
  const isOfList = things[0]!.kind === 'watchlist' && next.verb === 'add' && has(next.words, 'instrument')
  return isOfList || (next.things.length === 0 && has(next.details, 'it'))
}

/** "No indicators" may only tell what is there, and "AAPL" asks how it is. */
function mayTell(
  { clauses }: TextSoFar,
  { things, words, spared }: Clause,
  verb: string | undefined,
  at: number,
): boolean {
  const isOf = (...kinds: ThingKind[]) => things.some(({ kind }) => kinds.includes(kind))
  const isAlone = clauses.length === 1 && words.length === 1
  return (
    at === 0 &&
    ((verb === 'without' && spared.length === 0 && isOf('indicators', 'drawings', 'drawing')) ||
      (isAlone && !verb && isOf('instrument')))
  )
}

function remember(spoken: Spoken, things: readonly ClauseThing[], actions: readonly RequestedAction[] = []): void {
  const created = actions.find((one) => one.kind === 'createGroup')
  if (created) spoken.newGroup = created.group
  const details = things.flatMap((thing) => thing.details)
  const named = [
    ...things.flatMap(({ kind, value }) => (kind === 'instrument' ? value : [])),
    ...details.flatMap(({ role, value }) => (role === 'instrument' ? value : [])),
  ]
  if (named.length > 0) spoken.instrumentIds = named
  const line = things.find(({ kind }) => kind === 'drawing')
  spoken.price = line?.details.find(({ role, isOld }) => role === 'number' && !isOld)?.number ?? spoken.price
  const group = things.find(({ kind }) => kind === 'group')?.details.findLast(({ role }) => role === 'name')
  if (group) spoken.group = spoken.textOf(group)
}
