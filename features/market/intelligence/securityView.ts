/*
 * Turns the loosely typed record of one company into a view of plain texts, numbers and short
 * lists. mergeSecurityRows can join two rows into the record that buildSecurityView reads section
 * by section, with helpers for the concepts, ratings and drivers. Sections are opened through
 * fieldsOf and listOf, and single values pass a check or a trim, so the view has a fixed shape
 * even when parts are absent. revenueShares stands apart and works on rows that its caller hands
 * over.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

type Fields = Record<string, unknown>

const SHOWN = { related: 8, concepts: 6, events: 8, drivers: 6 }

const numberOf = (value: unknown) => (isFiniteNumber(value) ? value : undefined)
const recordsOf = (value: unknown): Fields[] => listOf(value).filter(isPlainRecord)
/**
 * An empty text gives way to the next value, which ?? would not do.
 */
const firstText = (...values: unknown[]) => values.map((value) => trimmedText(value)).find(Boolean) ?? ''

export type SecurityView = ReturnType<typeof buildSecurityView>

/** The two reads of a company as one. What the later one has counts, and so do its errors. */
export function mergeSecurityRows(
  main: ReferenceRow | undefined,
  detail: ReferenceRow | undefined,
): Fields | undefined {
  if (!main && !detail) return undefined
  // The spread is shallow: a section in detail replaces the same section of main as a whole. The
  // errors alone are joined key by key, since the later ones would otherwise hide the earlier.
  return { ...main, ...detail, errors: { ...fieldsOf(main?.['errors']), ...fieldsOf(detail?.['errors']) } }
}

/**
 * With isNamedInEnglish a company without an English name gets displayName, and its Chinese name
 * isn't tried.
 */
export function buildSecurityView(record: Fields, displayName: string, isNamedInEnglish: boolean) {
  const { basic_info: basics, company_profile: profile, related, historical } = fieldsOf(record['company'])
  const [basicInfo, companyProfile] = [fieldsOf(basics), fieldsOf(profile)]
  const panorama = fieldsOf(record['panorama'])
  const { company_name_en: english, company_name_zhcn: chinese } = companyProfile
  const industry = fieldsOf(panorama['belonged_industry'])
  // Must be read before the view is built, because the tags are checked against these names.
  const concepts = readConcepts(fieldsOf(panorama['concepts'])['list'], fieldsOf(record['concepts'])['concept'])
  return {
    companyName:
      (isNamedInEnglish ? firstText(english) : firstText(basicInfo['name'], chinese, english)) || displayName,
    companyProfile: firstText(basicInfo['profile'], companyProfile['profile'], companyProfile['company_desc']),
    valuation: fieldsOf(record['valuation']),
    ratings: readRatings(fieldsOf(record['ratings'])),
    industry: {
      name: trimmedText(industry['name']),
      rank: numberOf(industry['rank']),
      count: numberOf(industry['stock_num']),
      rise: numberOf(industry['rise_num']),
      fall: numberOf(industry['fall_num']),
    },
    concepts,
    related: recordsOf(related)
      .slice(0, SHOWN.related)
      .map(({ counter_id: code, name }) => ({ code: trimmedText(code), name: trimmedText(name) })),
    historical: fieldsOf(historical),
    /** Most are the names of concepts, which have their own list. */
    tags: listOf(panorama['tags'])
      .map((tag) => trimmedText(tag))
      .filter((tag) => tag && concepts.every(({ name }) => name !== tag)),
    events: recordsOf(fieldsOf(record['events'])['items'])
      .slice(0, SHOWN.events)
      .map((event) => ({
        id: firstText(event['id'], event['date']),
        date: firstText(event['date_str'], event['date']),
        title: firstText(event['act_desc'], event['act_type']),
        note: firstText(event['date_type']),
        isDelayed: event['is_delay'] === true,
        delayReason: trimmedText(event['delay_content']),
        isLive: event['live'] === true,
      })),
    drivers: driverTitles(record['drivers']),
    errors: fieldsOf(record['errors']),
  }
}

/** The boards that a company belongs to. For some the source also tells how they do today. */
function readConcepts(list: unknown, standing: unknown) {
  const byCode = new Map<string, Fields>()
  // The cut to 6 applies to the first list alone. A concept known just from the standings is added
  // after it, so the result can be longer.
  for (const concept of [...recordsOf(list).slice(0, SHOWN.concepts), ...recordsOf(fieldsOf(standing)['tags'])]) {
    const code = trimmedText(concept['counter_id'])
    // The later fields win and those that only the earlier entry has stay. A code seen again keeps
    // its place in the map.
    byCode.set(code, { ...byCode.get(code), ...concept })
  }
  return [...byCode].map(([code, { name, chg, inflow }]) => ({
    code,
    name: trimmedText(name),
    changePct: numberOf(chg),
    inflow: numberOf(inflow),
  }))
}

function readRatings(fields: Fields) {
  // A missing count is 0, while a missing target or close stays undefined and can't be taken for a
  // price of 0.
  const countOf = (name: string) => numberOf(fields[name]) ?? 0
  return {
    total: countOf('total'),
    buy: countOf('buy'),
    hold: countOf('hold'),
    sell: countOf('sell'),
    noOpinion: countOf('no_opinion'),
    targetLow: numberOf(fields['target_low']),
    targetHigh: numberOf(fields['target_high']),
    close: numberOf(fields['close']),
    date: trimmedText(fields['date']),
    trend: listOf(fields['trend']).filter(isFiniteNumber),
  }
}

/** The first texts of a tree, in reading order. Its root only names the company. */
export function driverTitles(tree: unknown): string[] {
  // A set, so a title that occurs twice takes one of the 6 places.
  const titles = new Set<string>()
  const walk = (value: unknown, isRoot = false): void => {
    if (titles.size >= SHOWN.drivers) return
    if (Array.isArray(value)) return value.forEach((item) => walk(item))
    const title = trimmedText(isPlainRecord(value) ? value['title'] : value)
    if (title && !isRoot) titles.add(title)
    // Comes after the title is added, which puts a parent before its children.
    if (isPlainRecord(value)) walk(listOf(value['children']))
  }
  // The root may lie under node or be the tree itself. The flag isn't handed down, so the titles
  // of its children count.
  walk(fieldsOf(tree)['node'] ?? tree, true)
  return [...titles]
}

/** The parts of a company's revenue in percent. Nothing unless all are in one currency. */
export function revenueShares(rows: unknown, currency: unknown): { name: string; percent: number }[] {
  const parts = recordsOf(rows).map((row) => ({ ...row, value: numberOf(row['value']) }) as Fields)
  // A part without a currency is taken to be in the given one. One negative or missing value voids
  // the whole list, as the other shares would be of a wrong total.
  const isWhole = parts.every(
    ({ value, currency: own }) => isFiniteNumber(value) && value >= 0 && (!own || own === currency),
  )
  const total = parts.reduce((sum, { value }) => sum + Number(value), 0)
  // No rows pass the check above but sum to 0, and a missing value makes the sum NaN. Neither is
  // greater than 0, so nothing is divided by them.
  if (!currency || !isWhole || !(total > 0)) return []
  // The cut comes after the total: shares stay parts of the whole revenue and may add up to less
  // than 100. Values of 30 and 10 give 75 and 25.
  return parts
    .slice(0, 10)
    .map(({ name, value }) => ({ name: trimmedText(name), percent: (100 * Number(value)) / total }))
}
