// Finds out what each clause of a text asks for, with what was said before it: "make it red", "and the MACD".
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Detail, Spoken } from './things/AskedThing.ts'
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { corrected, isNumber, isOneOfSeveral } from './corrected.ts'
import { withoutTakenBack } from './joinedActions.ts'
import { takesAway } from './kept.ts'
import { averagesKept, isAboutOthers, othersOf } from './others.ts'
import { chartMeant, NO_THING, type Memory, type TextSoFar } from './TextSoFar.ts'
import { actionsOfThings } from './actionsOfThings.ts'
import { ADDING, SHOWING, TAKING_AWAY } from './words/verbs.ts'
import { GAPS } from './clauses/saidIn.ts'
import { actionsFor, canBe, takes } from './things/things.ts'
import { AVERAGES, CHOICES, has, type ThingKind } from './words/Word.ts'

/** "Show me the weekly RSI" may ask for the chart and for a figure. */
const MAY_ASK = new Set([undefined, 'show', 'see', 'want', 'open'])

const CHANGING = new Set<string | undefined>(['change', 'set', 'move'])

/** Adds what a clause asks for, or what of it wasn't understood. */
export function takeClause(soFar: TextSoFar, given: Clause, at: number, quote: string): void {
  const { done, memory } = soFar
  const clause = meantBehind(soFar, given, at)
  if (clause.kind === 'unclear') return takeUnclear(soFar, clause, quote)
  const isWish = clause.kind === 'keep' || clause.kind === 'forbid'
  if (clause.places.length > 0 && !isWish) soFar.charts = clause.places.map(chartMeant)
  const { chartBefore } = soFar
  const isOfChart = clause.things.length > 0 && clause.things.every(({ kind }) => CHOICES.has(kind) && kind !== 'grid')
  const isOfOne = clause.places.length === 0 && !has(clause.words, 'both')
  if (at === 0 && isOfOne && isOfChart && chartBefore) soFar.charts = [{ chartId: chartBefore }]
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
  const isOpen = isThere || correction === 'unclear' || (isMoved && isOneOfSeveral(clause.details, memory.things))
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

const isOfWatchlist = ({ things }: Memory) => things.some(({ kind }) => kind === 'watchlist' || kind === 'group')

/** A clause without a verb has that of the one before ("hide RSI, MACD") or of the one behind ("RSI、MACDを消して"). */
function verbOf(
  { clauses, memory, goesOn, spoken }: TextSoFar,
  { verb, things, details, words }: Clause,
  at: number,
  isCorrection: boolean,
): string | undefined {
  // "Remove the MACD and change to KDJ"
  const isInstead =
    (verb === 'change' || verb === 'set') && TAKING_AWAY.has(clauses[at - 1]?.verb) && things.every(isPlainIndicator)
  if (verb !== undefined) return isInstead && things.length > 0 ? 'add' : verb
  const isChosen = ({ kind }: ClauseThing) => CHOICES.has(kind) || kind === 'view' || kind === 'days' || kind === 'bars'
  // "Draw lines at 1700 and 1800, the 1800 one red"
  if (things.length === 0 && has(details, 'look') && memory.things.some((thing) => namesOne(thing, details)))
    return 'set'
  // "Line to 84 please, it's at 80 now"
  const isRemark = things.length === 0 && has(details, 'it') && has(details, 'number')
  if (at > 0 && isRemark) return undefined
  const areChosen = things.length > 0 && things.every(isChosen)
  if (isCorrection || (at === 0 && goesOn && !areChosen && memory.things.length > 0)) {
    // "Make it red", "and the 120": another average, and not in its place.
    const isLook = !isCorrection && memory.verb === 'set' && memory.things.every(({ value }) => AVERAGES.has(value))
    if (isLook && [...things, ...details].some(({ number }) => number !== undefined)) return 'add'
    // "Alert me at 2300", "no, 2350", "and below 1900 too": another alert
    const isAnother = !isCorrection && memory.verb === 'move' && !details.some(({ isOld }) => isOld)
    if (isAnother && things.length === 0 && memory.things[0]?.kind === 'alerts') return 'alert'
    // "Hide the volume", "and the grid"
    if (!isCorrection && TAKING_AWAY.has(memory.verb) && things.every(({ kind }) => canBe(kind, memory.verb)))
      return memory.verb
    // "Weekly", "MACD too"
    const isOther = memory.things.every(({ kind }) => things.every((thing) => thing.kind !== kind))
    if (things.length === 0 || !isOther) return memory.verb
    // "Then Sony"
    return things.every(({ kind }) => kind === 'instrument') && !isOfWatchlist(memory) ? 'show' : 'add'
  }
  const before = clauses.slice(0, at).findLast((clause) => clause.verb)
  // 4時間足にして、ボリンジャーバンドも
  const isBeside = goesOn && before?.things.every(({ kind }) => CHOICES.has(kind) || kind === 'instrument')
  if (isBeside && things.length > 0 && things.every(isPlainIndicator)) return 'add'
  // "Turn the crosshair off and the grid too"
  const isAlso = goesOn && at > 0 && TAKING_AWAY.has(clauses[at - 1]!.verb)
  // "Hide the volume, the grid", but "the RSI pane" behind "close the lower one" only says which.
  const isListed = words[0]!.gap >= GAPS.and && before && !before.isVerbLast && before.things.length > 0
  const asks = (thing: ClauseThing) => actionsFor({ ...thing, verb: undefined, quote: '' }, spoken) !== undefined
  const canStand = isListed ? things.every(asks) : things.every(({ kind }) => canBe(kind, undefined))
  if (!isAlso && things.length > 0 && canStand) return undefined
  const behind = clauses.slice(at + 1).find((clause) => clause.verb)
  if (things.length === 0 || (things[0]!.value === 'drawn' && at === 0)) return undefined
  return before && !before.isVerbLast ? before.verb : behind?.isVerbLast ? behind.verb : before?.verb
}

const isPlainIndicator = ({ kind, details }: ClauseThing) => kind === 'indicator' && details.length === 0

/** With what "it", a bare color or a bare verb is about. */
function thingsOf({ clauses, memory }: TextSoFar, clause: Clause, verb: string | undefined, at: number) {
  const { things } = clause
  const details = things.length > 0 ? clause.details : clause.details.flatMap((word) => meantOf(word, memory, verb))
  if (isAboutOthers(clause, clauses[at - 1])) return othersOf(clauses).map((kind) => ({ ...NO_THING, kind }))
  const [only] = things
  // 线加粗 behind "RSI" is about that one's line.
  const isItsLine =
    things.length === 1 &&
    only!.value === 'line' &&
    only!.details.length > 0 &&
    only!.details.every(({ role }) => role === 'look')
  if (isItsLine && memory.things[0]?.kind === 'indicator')
    return memory.things.map((thing): ClauseThing => ({ ...thing, details: saidAgain(thing, only!.details) }))
  // "Alert me at 2200", "cancel the alert"
  const spokenOf = memory.things.filter(({ kind }) => kind === 'alerts')
  const isPlain = only?.kind === 'alerts' && !only.isPlural && only.details.length + details.length === 0
  if (things.length === 1 && isPlain && (TAKING_AWAY.has(verb) || verb === 'pause') && spokenOf.length === 1)
    return spokenOf
  // "The right one too" alone says nothing of them.
  if (things.length > 0 || (verb === undefined && details.length === 0)) return things
  // "Cancel the first one"
  const place = details.find(({ role, value }) => role === 'some' && value in PLACES)
  if (place) return memory.things.slice(...PLACES[place.value]!)
  const isTaken = (kind: ThingKind) =>
    details.every(({ role }) => role === 'it' || role === 'all' || role === 'both' || takes(kind, verb, role))
  // What was thrown out is no "it" for a number or a color.
  const isGone = memory.verb === 'remove' && (verb === undefined || CHANGING.has(verb))
  // "Remove the 50" is about an average or a line.
  const isCounted = TAKING_AWAY.has(verb) && details.some(({ role }) => role === 'number' || role === 'length')
  // "Pause the AAPL alert, delete the other one"
  if (clause.places.length > 0 && memory.things.some(({ kind }) => OF_ONE.has(kind))) return []
  // 全部消して
  const isWhole = details.every(({ role }) => role === 'all') && (verb === 'remove' || verb === 'clear')
  if (isWhole && details[0] && memory.things.length === 0)
    return [{ ...NO_THING, kind: 'chart' as const, details: [{ ...details[0], value: 'everything' }] }]
  // "Make the 50 blue"
  const isOfAverage = details.some(isNumber) && has(details, 'look') && !TAKING_AWAY.has(verb)
  if (isOfAverage && memory.things.length === 0)
    return [{ ...NO_THING, kind: 'indicator' as const, value: 'MA', details }]
  return memory.things
    .filter(({ kind, value }) => {
      const isOther = isCounted && !AVERAGES.has(value)
      return isTaken(kind) && !(kind === 'indicator' && (isOther || isGone))
    })
    .map((thing): ClauseThing => ({ ...thing, isOld: false, details: saidAgain(thing, details, verb) }))
}

/** Of the meanings of a word, the one that makes sense beside "it": "and below 1900", "remove the one at 1950". */
function meantOf(word: Detail, { things }: Memory, verb: string | undefined): Detail[] {
  const meanings = [word, ...(word.others ?? [])]
  const meant = meanings.find(({ role }) => role === 'drop' || things.some(({ kind }) => takes(kind, verb, role)))
  return meant?.role === 'drop' ? [] : [{ ...word, ...meant }]
}

/** Which of those that were spoken of. */
const PLACES: Record<string, [start: number, end?: number]> = { first: [0, 1], last: [-1] }

const OF_ONE = new Set<ThingKind>(['alerts', 'drawing', 'watchlist', 'group'])

/** What is said now, with what tells which of several things was spoken of before. */
function saidAgain({ kind, value, details }: ClauseThing, said: readonly Detail[], verb?: string): Detail[] {
  const tellsWhich = OF_ONE.has(kind) || AVERAGES.has(value)
  const isChanged = said.some(({ role }) => role === 'number' || role === 'length' || role === 'look')
  const isCounted = said.some(({ role }) => role === 'number' || role === 'length')
  // 所有的都暂停 is about more than the alerts that were set last.
  if (kind === 'alerts' && has(said, 'all') && !has(said, 'it')) return [...said]
  // "Move the alert at 2100, delete AAPL's"
  if (said.some(({ role }) => role === 'instrument')) return [...said]
  // "Move the 2100 one to 2120", "remove the 50"
  const isNumbered =
    isCounted &&
    (said.some(({ isOld }) => isOld) || TAKING_AWAY.has(verb) || ADDING.has(verb) || namesOne({ details }, said))
  const known = details.filter(({ role, isOld }) => {
    return (
      !isOld && ((role === 'number' && !isNumbered) || role === 'instrument' || role === 'name' || role === 'agents')
    )
  })
  const which = known.map((word) => ({ ...word, isOld: isChanged && word.role === 'number' }))
  return [...(tellsWhich ? which : []), ...said]
}

/** Whether one of the numbers that were spoken of is said again: "the 1800 one", behind lines at 1700 and 1800. */
function namesOne({ details }: Pick<ClauseThing, 'details'>, said: readonly Detail[]): boolean {
  const before = details.filter(isNumber)
  return before.length > 1 && said.some((word) => isNumber(word) && before.some(({ number }) => number === word.number))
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
