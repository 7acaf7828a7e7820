// The instruments of a spoken question: what it may name, and what it has named.
import { plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { BEFORE_ADDRESS, CONTINUES_NAME, MAX_MENTIONS } from '#agent/composer/mentions/mentionRanges.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { normalizeEntryInstrumentId } from '#packages/core/agent/entryChecks.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { VoiceHints, VoiceInstrument } from '#packages/core/agent/voice.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { cutText, lowerText } from '#packages/core/records/trimmedText.ts'

/**
 * The limits come from the shared schema, so the hints built here keep to its item counts and
 * lengths.
 */
const { VoiceHints: HINTS, VoiceInstrument: INSTRUMENT } = AGENT_SCHEMA_LIMITS
/** The rest of the room is for what the user has mentioned lately. */
const MAX_WATCHED = 80
/**
 * Counted for one call of resolveVoiceInstruments. The searches run one after another, so each of
 * them delays the text.
 */
const MAX_SEARCHES = 3

interface HintSources {
  current: StockInfo | undefined
  watchlist: readonly StockInfo[]
  recentInstruments: readonly VoiceInstrument[]
  recentScripts: readonly string[]
  indicatorTerms: readonly string[]
  drawingTerms: readonly string[]
}

/** What the user may name, the likeliest first. */
export function voiceHintsFrom(sources: HintSources): VoiceHints {
  const { current, watchlist, recentInstruments, recentScripts, indicatorTerms, drawingTerms } = sources
  const instruments: VoiceInstrument[] = []
  const seen = new Set<string>()
  // Returns true only if the candidate was added. It is a duplicate if either its name with code
  // or its id has been seen, so the same id under another name is refused too.
  const add = (candidate: VoiceInstrument | undefined): boolean => {
    if (!candidate || instruments.length >= HINTS.instruments.maxItems) return false
    const { name, code = '', instrumentId } = candidate
    const keys = [`name:${name}|${code}`, ...(instrumentId ? [`id:${instrumentId}`] : [])]
    if (keys.some((key) => seen.has(key))) return false
    keys.forEach((key) => seen.add(key))
    instruments.push(candidate)
    return true
  }
  if (current) add(hintOf(current))
  let watched = 0
  // Only added stocks count, so one that repeats the chart's does not use up any of the 80 places.
  for (const stock of watchlist) if (watched < MAX_WATCHED && add(hintOf(stock))) watched++
  for (const instrument of recentInstruments) add(instrument)

  const terms = new Map<string, string>()
  // The order decides which terms remain once the list is full: scripts, then indicators, then
  // drawings.
  for (const text of [...recentScripts, ...indicatorTerms, ...drawingTerms]) {
    const term = cutText(text.trim(), HINTS.terms.maxLength)
    // Terms are compared after the cut and without regard to case, and the first spelling stays:
    // of "MACD" and "macd" only "MACD" is sent.
    if (term && terms.size < HINTS.terms.maxItems && !terms.has(lowerText(term))) terms.set(lowerText(term), term)
  }
  return { instruments, terms: [...terms.values()] }
}

function hintOf(stock: StockInfo): VoiceInstrument | undefined {
  const name = cutText(plainMentionLabel(instrumentDisplayName(stock)), INSTRUMENT.name.maxLength)
  const code = stock.displaySymbol ?? toQualifiedCode(stock)
  const instrumentId = normalizeEntryInstrumentId(stock.instrumentId)
  if (!name) return undefined
  // A code that is too long is left out, not cut, since a shortened code could stand for something
  // else.
  return { name, ...(code.length <= INSTRUMENT.code.maxLength && { code }), ...(instrumentId && { instrumentId }) }
}

/** Puts an "@" before each instrument that the text names. Of two names in one place the longer counts. */
export function linkInstrumentMentions(
  text: string,
  instruments: readonly { name: string; instrumentId: string }[],
  maximum: number = MAX_MENTIONS,
): { text: string; mentions: Mention[] } {
  // Longest first, so a long name takes its place before a shorter one inside it is tried.
  // Array.from counts code points, and toSorted leaves the caller's list as it was.
  const candidates = instruments
    .map(({ name, instrumentId }) => ({ name: plainMentionLabel(name), id: normalizeEntryInstrumentId(instrumentId) }))
    .toSorted((a, b) => Array.from(b.name).length - Array.from(a.name).length)
  const spans: { start: number; end: number; mention: Mention }[] = []
  for (const { name, id } of candidates) {
    if (!name || !id || spans.length >= maximum || spans.some(({ mention }) => mention.id === id)) continue
    // Goes on to the first free place and links only that one. In "岚川和岚川酒业" the longer name takes
    // 3 to 7, so the shorter one is linked at 0 to 2.
    for (let start = text.indexOf(name); start >= 0; start = text.indexOf(name, start + 1)) {
      const end = start + name.length
      const isTaken = text[start - 1] === '@' || spans.some((span) => start < span.end && span.start < end)
      if (isTaken || isPartOfWord(text, start, end)) continue
      spans.push({ start, end, mention: { kind: 'instrument', id, name } })
      break
    }
  }
  // The spans were found by length of name, but the text is rebuilt from left to right, and the
  // mentions are returned in that order too.
  spans.sort((a, b) => a.start - b.start)
  let [linked, done] = ['', 0]
  for (const { start, end, mention } of spans) {
    linked += text.slice(done, start)
    if (BEFORE_ADDRESS.test(linked)) linked += ' '
    linked += `@${mention.name}`
    if (CONTINUES_NAME.test(text.slice(end))) linked += ' '
    // Positions refer to the original text, so the added signs and spaces do not shift them.
    done = end
  }
  return { text: linked + text.slice(done), mentions: spans.map(({ mention }) => mention) }
}

/** "Apple" is not named by "pineapple". Chinese names stand without borders. */
function isPartOfWord(text: string, start: number, end: number): boolean {
  // A border lies inside a word when there is a Latin letter or digit on both sides. "Apples"
  // fails at "e" and "s", while "岚川MACD" passes because "川" is neither. At the ends of the text
  // the missing neighbour counts as no letter.
  const goesOn = (one = '', other = '') => /[A-Za-z\d]/.test(one) && /[A-Za-z\d]/.test(other)
  return goesOn(text[start - 1], text[start]) || goesOn(text[end - 1], text[end])
}

/** Finds the ids of instruments that the service knows by name or code only. */
export async function resolveVoiceInstruments(
  instruments: readonly VoiceInstrument[],
  known: readonly StockInfo[],
  search: (query: string) => Promise<readonly StockInfo[]>,
): Promise<{ name: string; instrumentId: string }[]> {
  const resolved: { name: string; instrumentId: string }[] = []
  let searches = 0
  for (const { name, code, instrumentId } of instruments) {
    const query = code ?? name
    // The query must equal one of the spellings apart from case; a mere resemblance in the search
    // results is not enough.
    const isMeant = (stock: StockInfo) =>
      [stock.code, stock.displaySymbol, toQualifiedCode(stock), stock.name, instrumentDisplayName(stock)].some(
        (spelling) => lowerText(spelling) === lowerText(query),
      )
    let id = instrumentId ?? known.find(isMeant)?.instrumentId
    if (!id && searches < MAX_SEARCHES) {
      searches++
      // A failed search counts as one without results, so the other instruments are still
      // resolved.
      const found = await search(query).catch(() => [])
      id = found.find(isMeant)?.instrumentId
    }
    // An instrument without an id is dropped here, and its name stays plain text in the question.
    if (id) resolved.push({ name, instrumentId: id })
  }
  return resolved
}
