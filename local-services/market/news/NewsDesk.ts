/*
 * Builds the news items of one Beijing date out of simulated trading days, company books, macro
 * releases and a table of policy themes. Five sources turn facts into stories through the wording
 * of the edition, and each item passes through one function that stamps its id, its Beijing time
 * and its source label. The whole day is then sorted, given distinct ids and kept in a map,
 * together with items whose time has not come; a filter holds those back at each reading. The
 * slower sources are generators, so the caller moves them on step by step.
 */
import { boardsOf, isMember, type Board } from '#local-services/market/catalogue/boards.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument, Names } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { yearOfQuarter } from '#local-services/market/companies/Quarter.ts'
import { addUpQuarters, ratiosOf } from '#local-services/market/companies/ratios.ts'
import { lastFourQuarters } from '#local-services/market/companies/valuation.ts'
import { PUBLISHED_AT, type Steps } from '#local-services/market/days/MarketDays.ts'
import { releasesIn } from '#local-services/market/macro/releases.ts'
import { hashText, mix } from '#local-services/market/random.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { dateKeyOfDay, dateOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay, zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { NewsItem, NewsTopic } from '#packages/core/wire/news.ts'
import { CHINESE_WORDING } from './chineseWording.ts'
import { ENGLISH_WORDING } from './englishWording.ts'
import { FOLLOWED, happeningsOn, type FollowedMarket, type Happening } from './happenings.ts'
import { THEMES } from './themes.ts'
import type { Story } from './wording.ts'

/** The longest search. Each source is searched by itself, and would write all days anew if fewer were kept. */
export const MAX_NEWS_DAYS = 400
/**
 * The minute counts from midnight in Beijing: 19 * 60 + 30 = 1170, half past seven in the evening.
 */
const TELEVISION = { minute: 19 * 60 + 30, items: 3 }
/** Companies write in the morning of their listing, and once the dragon-tiger list is out. */
const ANNOUNCED_AT = { firstDay: 8 * 60 + 30, unusualMoves: PUBLISHED_AT.dragonTiger + 30 }
/**
 * A dragon-tiger reason must contain this word, which marks a move added up over several days, to
 * lead to a notice.
 */
const TREND_REASON = '累计'

const WORDING = byEdition({ cn: CHINESE_WORDING, global: ENGLISH_WORDING })

/**
 * Writes the news of a day from what happened in the markets. An item is the same whenever it is read, and shows from
 * its own time on.
 */
export class NewsDesk {
  /** Whole days, with what is still to come of them. */
  private readonly days = new LruMap<Day, readonly NewsItem[]>(MAX_NEWS_DAYS)

  constructor(private readonly market: SimulatedMarket) {}

  /** Takes a date in Beijing. The newest item comes first. */
  *on(day: Day, nowMs: number): Steps<NewsItem[]> {
    // A date that has not begun in Beijing returns before the map is touched, so no future day is
    // written or kept.
    if (instantOnDay(day, 0, BEIJING_TIME_ZONE) > nowMs) return []
    let items = this.days.get(day)
    if (!items) {
      // The catalogue is that of the first reading, which may be later than the day itself.
      // happeningsOn allows for this.
      const catalogue = this.market.catalogueAt(nowMs)
      const written = [
        ...(yield* this.reportMarkets(day, catalogue)),
        ...(yield* this.announce(day, catalogue)),
        ...(yield* reportCompanies(day, catalogue)),
      ]
      written.push(...reportReleases(day), ...reportTelevision(day))
      // Equal times fall back on the id, so the order does not depend on which source wrote first.
      // The numbering in withOwnIds relies on newest-first order, so the sort has to come before
      // it.
      items = withOwnIds(written.sort((a, b) => b.timestamp - a.timestamp || (a.id < b.id ? -1 : 1)))
      // The list is kept before the filter on time. Keeping a filtered one would lose the later
      // items for good, as a day found in the map is not written again.
      this.days.set(day, items)
    }
    return items.filter(({ timestamp }) => timestamp <= nowMs)
  }

  private *reportMarkets(day: Day, catalogue: Catalogue): Steps<NewsItem[]> {
    const items: NewsItem[] = []
    for (const code of Object.keys(FOLLOWED) as FollowedMarket[]) {
      // An American trading day is spread over two dates in Beijing.
      for (const tradingDay of code === 'US' ? [day - 1, day] : [day]) {
        const happenings = yield* happeningsOn(this.market, code, tradingDay, catalogue)
        // Counts the happenings of each kind within one session, so that the second rise of a day
        // is worded differently from the first.
        const told = new Map<string, number>()
        for (const happening of happenings) {
          const nth = told.get(happening.kind) ?? 0
          told.set(happening.kind, nth + 1)
          // The count above runs before this check, so a happening keeps its place in the whole
          // session. For the US, each of the two sessions gives only the part that falls on this
          // date.
          if (zonedDay(happening.timeMs, BEIJING_TIME_ZONE) === day)
            items.push(reportHappening(happening, code, tradingDay + nth))
        }
      }
    }
    return items
  }

  private *announce(day: Day, catalogue: Catalogue): Steps<NewsItem[]> {
    const { unusualMoves, firstDay } = WORDING.announcements
    const listed = catalogue.instruments.filter((share) => share.isNewListing && share.listedDay === day)
    // The list is asked for as of the minute the notices carry, not as of the reader's time, so a
    // morning reading prepares the same notices as an evening one.
    const listings = yield* this.market.dragonLists.on(
      day,
      instantOnDay(day, ANNOUNCED_AT.unusualMoves, BEIJING_TIME_ZONE),
    )
    const unusual = listings.filter(({ reason }) => reason.includes(TREND_REASON))
    const announcementOf = (share: Instrument, minute: number, story: Story) =>
      toItem({
        id: `notice-${share.displaySymbol}`,
        timeMs: instantOnDay(day, minute, BEIJING_TIME_ZONE),
        source: 'anns_d',
        region: 'cn',
        topics: topicsOf(share, 'CN'),
        story,
      })
    return [
      ...listed.map((share) => announcementOf(share, ANNOUNCED_AT.firstDay, firstDay(nameOf(share)))),
      ...unusual.map(({ share, report, reason }) => {
        // Today's move alone, in percent: a close of 11 after 10 gives 10. The direction of the
        // notice comes from the reason instead, which covers several days.
        const changePct = 100 * (report.close / report.previousClose - 1)
        const notice = { name: nameOf(share), isRise: reason.includes('涨幅'), changePct, close: report.close }
        return announcementOf(share, ANNOUNCED_AT.unusualMoves, unusualMoves(notice))
      }),
    ]
  }
}

/** Two American sessions fall on one date in Beijing, and a share may move alike in both. The later item is numbered. */
function withOwnIds(newestFirst: NewsItem[]): NewsItem[] {
  const told = new Map<string, number>()
  // Reversing puts the oldest first, so the first bearer of an id keeps it and the next one gets
  // "-2" at its end. An item already shown therefore keeps its id when a later one appears.
  return newestFirst
    .toReversed()
    .map((item) => {
      const count = (told.get(item.id) ?? 0) + 1
      told.set(item.id, count)
      return count > 1 ? { ...item, id: `${item.id}-${count}` } : item
    })
    .reverse()
}

function reportHappening(happening: Happening, code: FollowedMarket, variant: number): NewsItem {
  const { kind, timeMs } = happening
  // The compiler cannot link the kind to the argument of its ways, hence the cast. The same kind
  // picks both, so they match.
  const ways = WORDING.happenings[kind] as ((event: Happening) => Story)[]
  // The remainder walks through the ways: with three of them, variants 9, 10 and 11 give the
  // first, second and third. A negative variant could miss the array.
  const facts = { timeMs, region: FOLLOWED[code].region, story: ways[variant % ways.length]!(happening) }
  // Happenings about one share carry it directly. The other two kinds, boardLeads and close, both
  // carry a board standing, which is what the lines after this block read.
  if ('share' in happening) {
    const { share } = happening
    return toItem({ ...facts, id: `${kind}-${share.displaySymbol}`, source: 'news', topics: topicsOf(share, code) })
  }
  const { board, leader } = happening.board
  return toItem({
    ...facts,
    // The same board may lead again later on.
    id: `${kind}-${code}-${new Date(timeMs).toISOString().slice(11, 16)}`,
    source: kind === 'close' ? 'major_news' : 'news',
    topics: [...topicsOf(leader.share, code).slice(0, 1), toTopic(board)],
  })
}

/** The results and the payouts that companies announce on a date in Beijing, where an American evening is the next morning. */
function* reportCompanies(day: Day, catalogue: Catalogue): Steps<NewsItem[]> {
  const items: NewsItem[] = []
  for (const code of Object.keys(FOLLOWED) as FollowedMarket[]) {
    // Books count in the company's own days. An American evening is already the next date in
    // Beijing, so the day before is looked up.
    const ownDay = code === 'US' ? day - 1 : day
    for (const company of catalogue.ofClass(FOLLOWED[code].assetClass)) {
      const books = booksOf(company)
      const announce = (id: string, story: Story) =>
        items.push(
          toItem({
            id: `${id}-${company.displaySymbol}`,
            timeMs: books.eveningOf(ownDay),
            source: 'anns_d',
            region: FOLLOWED[code].region,
            topics: topicsOf(company, code),
            story,
          }),
        )
      const [name, { currency }] = [nameOf(company), company]
      for (const number of books.quartersReportedOn(ownDay)) {
        // A remainder of 3 marks the fourth quarter, which is reported as the sum of four
        // quarters. If those cannot be had, the quarter stands alone, as the other three do.
        const quarters = (number % 4 === 3 && lastFourQuarters(books, number)) || [books.quarter(number)!]
        const [{ revenue, netIncome }, { revenueGrowth }] = [addUpQuarters(quarters), ratiosOf(books, quarters)]
        const [year, quarter] = [yearOfQuarter(number), (number % 4) + 1]
        announce(
          `report-${quarter}`,
          WORDING.announcements.report({ name, currency, year, quarter, revenue, netIncome, revenueGrowth }),
        )
      }
      // A payout belongs to the business year before the one in which it is announced. The check
      // on datedDay below lets it through on a single day.
      const payout = company.dividends && books.payoutFor(dateOfDay(ownDay).year - 1)
      if (payout && payout.datedDay === ownDay) {
        const { year, cash, newShares } = payout
        const [recordDate, exDate] = [payout.recordDay, payout.exDay].map(dateKeyOfDay) as [string, string]
        announce('payout', WORDING.announcements.payout({ name, currency, year, cash, newShares, recordDate, exDate }))
      }
      yield
    }
  }
  return items
}

function reportReleases(day: Day): NewsItem[] {
  const { year, month } = dateOfDay(day)
  // The month only narrows the search; the Beijing date of the release decides.
  return releasesIn(year, month)
    .filter(({ atMs }) => zonedDay(atMs, BEIJING_TIME_ZONE) === day)
    .map((release) =>
      toItem({
        id: release.kind,
        timeMs: release.atMs,
        source: 'major_news',
        region: 'cn',
        topics: [],
        story: release.kind === 'prices' ? WORDING.prices(release.figures) : WORDING.output(release.figures),
      }),
    )
}

/** It goes through the fields of policy in turn, and speaks of each in another way the next time. */
function reportTelevision(day: Day): NewsItem[] {
  return Array.from({ length: TELEVISION.items }, (_, i) => {
    // Numbers run on without gaps from day to day: day 100 gives 300 to 302, and day 101 starts at
    // 303. Each theme thus gets its turn before the first comes round again.
    const number = day * TELEVISION.items + i
    const theme = THEMES[number % THEMES.length]!
    const ways = WORDING.television
    const round = Math.floor(number / THEMES.length)
    // Themes name their board in Chinese, so the match uses the Chinese name in both editions.
    // Without a match the item has no topics.
    const board = boardsOf('CN').find(({ names }) => names.zh === theme.board)
    return toItem({
      id: `television-${i + 1}`,
      timeMs: instantOnDay(day, TELEVISION.minute, BEIJING_TIME_ZONE),
      source: 'cctv_news',
      region: 'cn',
      topics: board ? [toTopic(board)] : [],
      story: ways[((mix(hashText('television'), round) >>> 0) + i) % ways.length]!(theme),
    })
  })
}

interface Draft extends Pick<NewsItem, 'id' | 'source' | 'region' | 'topics'> {
  timeMs: number
  story: Story
}

function toItem({ id, timeMs, source, story, region, topics }: Draft): NewsItem {
  // toISOString prints UTC, so the instant is first moved by the Beijing offset: 01:30 UTC comes
  // out as 09:30. Only this text is shifted; the timestamp stays the true instant.
  const wallClock = new Date(timeMs + zoneOffsetMs(timeMs, BEIJING_TIME_ZONE)).toISOString()
  return {
    id: `${dateKeyOfDay(zonedDay(timeMs, BEIJING_TIME_ZONE))}-${id}`,
    datetime: wallClock.slice(0, 19).replace('T', ' '),
    timestamp: timeMs,
    ...story,
    source,
    sourceLabel: WORDING.sources[source],
    region,
    topics,
  }
}

/** The share itself, and its boards. */
function topicsOf(share: Instrument, code: FollowedMarket): NewsTopic[] {
  const boards = boardsOf(code).filter((board) => isMember(board, share))
  // The share has to come first, because reportHappening takes the first topic alone when it names
  // the leader of a board.
  return [{ type: 'stock', code: share.displaySymbol, ...namesOf(share) }, ...boards.map(toTopic)]
}

function toTopic(board: Board): NewsTopic {
  return { type: board.kind, code: board.code, ...namesOf(board) }
}

function namesOf({ names }: { names: Names }): Pick<NewsTopic, 'name' | 'englishName'> {
  // The Chinese edition carries both names, the global one just the English name, in the field
  // name.
  return byEdition({ cn: { name: names.zh, englishName: names.en }, global: { name: names.en } })
}

function nameOf({ names }: { names: Names }): string {
  return byEdition({ cn: names.zh, global: names.en })
}
