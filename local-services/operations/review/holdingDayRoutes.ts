/*
 * Answers the requests for recorded days of holdings: it checks what was sent and passes it to a
 * `StoredHoldingDays` made for that call. A screenshot is read into positions and added to the
 * latest trading day that has begun, while edits, confirmations and overrulings must name the
 * revision they build on. Reading a picture takes time, so the ledger's time of clearing is noted
 * before it and compared afterwards, before anything is stored. Repeated pictures are caught
 * twice, by a map of readings under way and by stored request ids.
 */
import { readChoice, readList, readRecord, readText, readTexts, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure, languageOf } from '#local-services/operations/api/failures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { isHoldingDaySymbol, type HoldingDay } from '#packages/core/review/records/HoldingDay.ts'
import {
  MAX_SHOT_BYTES,
  type AbsentDecision,
  type CurrentHoldingDay,
  type ShotAnswer,
} from '#packages/core/wire/holdingDays.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { readDate, readFilledText } from './readReview.ts'
import { isReadable } from './screenshots/pictureSize.ts'
import { StoredHoldingDays, type EditedRow } from './StoredHoldingDays.ts'
import { StoredLedger } from './StoredLedger.ts'

/** Which day each screenshot was read for, by the id of its request. */
const SHOT = 'reviewShot'
/**
 * A request whose id has dropped out of the newest 500 counts as new and is read again.
 */
const MAX_REMEMBERED_SHOTS = 500
const MAX_ROWS = 1000
const MAX_PAGE = 100
/** Base64 takes four bytes for three. */
const MAX_BODY_BYTES = (MAX_SHOT_BYTES / 3) * 4 + 2 ** 12

const CUT: Texts = {
  'zh-CN': '最后一只持仓没有拍全，下面可能还有',
  'zh-TW': '最後一檔持股沒有拍全，下面可能還有',
  en: 'The last position is cut off, and more may follow',
  ja: '最後の銘柄が途中で切れています。続きがあるかもしれません',
  ko: '마지막 종목이 잘려 있습니다. 아래에 더 있을 수 있습니다',
}

const FOREIGN: Texts = {
  'zh-CN': '仅记录 A 股持仓，未计入：{names}',
  'zh-TW': '僅記錄 A 股持股，未計入：{names}',
  en: 'Only mainland positions are recorded. Left out: {names}',
  ja: '記録できるのは中国A株のみです。対象外：{names}',
  ko: '중국 A주만 기록합니다. 제외한 종목: {names}',
}

export function addHoldingDayRoutes(api: Api, { now, marketTime, catalogue, screenshots }: Operations): void {
  const root = `${OPERATIONS_ROUTES.review}/holding-days`
  const daysOf = ({ docs, context }: SignedInCall) => {
    const language = languageOf(context)
    // The replacement is a function because a plain string would have sequences such as `$&` in a
    // name interpreted. Three names in English come out as "A, B, and C".
    const foreign = (names: readonly string[]) =>
      FOREIGN[language].replace('{names}', () => new Intl.ListFormat(language).format(names))
    return new StoredHoldingDays(docs, now, { cut: CUT[language], foreign })
  }
  // On a Monday before the market opens this is still the Friday before.
  const recordDay = () => latestBegunTradeDate(marketTime())
  /** A picture that is sent again while it is still being read waits for the same reading. */
  const underWay = new Map<string, ReturnType<typeof screenshots.read>>()

  api.signedIn('GET', root, (call) => {
    const { before, limit } = call.query
    const size = readWhole('limit', Number(limit), 1, MAX_PAGE) ?? MAX_PAGE
    return daysOf(call).list(before ? readDate('before', before) : null, size)
  })

  api.signedIn('GET', `${root}/current`, (call): CurrentHoldingDay => {
    const days = daysOf(call)
    const last = days.lastConfirmedDay()
    // Taken once, so that `recordDay` and the day looked up can't differ within one answer.
    const day = recordDay()
    return {
      recordDay: day,
      day: days.current(day) ?? days.unfinished(),
      lastConfirmed: last ? { day: last } : null,
      canRead: screenshots.canRead,
    }
  })

  api.signedIn('GET', `${root}/:day`, (call) => daysOf(call).read(dayOf(call)))

  // The work has two parts. The async one waits for the reading and stores nothing; the function
  // it returns stores the result. That function has no `await`, so no other request can slip in
  // between its checks and its writes.
  api.signedInWithWait(
    'POST',
    `${root}/shots`,
    async (call) => {
      const { body, docs, session } = call
      const requestId = readFilledText('requestId', body['requestId'])
      const readBefore = docs.get<string>(SHOT, requestId)?.body
      // Answers with the day the picture was first read for, which may be earlier than today's,
      // and in its present state, with later edits included.
      if (readBefore) return () => answerShot(daysOf(call).current(readBefore))
      const ledger = new StoredLedger(docs, now)
      const clearedAt = ledger.clearedAt()
      // Fixed before the wait: a picture sent just before the market opens stays with the previous
      // trading day, however long its reading takes.
      const day = recordDay()
      // Clients choose the request ids, so two users may send the same one. The user's id keeps
      // their readings apart.
      const key = `${session.userId} ${requestId}`
      // A repeated request joins the reading under way without decoding its picture again. Nothing
      // is awaited between `get` and `set`, so two requests can't both start one.
      const reading = underWay.get(key) ?? screenshots.read(session.userId, readPicture(body['image']), catalogue())
      underWay.set(key, reading)
      // The entry goes on failure too, or every later attempt would get the same rejected promise.
      const positions = await reading.finally(() => underWay.delete(key))
      return () => {
        if (ledger.clearedAt() !== clearedAt) throw new Failure('REVIEW_LEDGER_CLEARED')
        // Two requests may have waited for one reading. The first to get here stores it, and the
        // second finds the id and answers without adding the positions again.
        if (docs.get(SHOT, requestId)) return answerShot(daysOf(call).current(day))
        docs.put(SHOT, requestId, day)
        docs.keepNewest(SHOT, MAX_REMEMBERED_SHOTS)
        return answerShot(daysOf(call).addShot(day, positions))
      }
    },
    { maxBodyBytes: MAX_BODY_BYTES },
  )

  api.signedIn('PUT', `${root}/:day`, (call) => {
    // The catalogue is fetched once for the whole list, which may have up to 1000 rows.
    const listed = catalogue()
    const titleOf = (symbol: string) => listed.findBySymbol(symbol)?.names.zh
    const rows = readList('rows', call.body['rows'], MAX_ROWS).map((row) => readRow(row, titleOf))
    return daysOf(call).saveRows(dayOf(call), revisionOf(call), rows)
  })

  api.signedIn('POST', `${root}/:day/confirm`, (call) => {
    const decisions = readList('absent', call.body['absent'], MAX_ROWS).map(readDecision)
    return daysOf(call).confirm(dayOf(call), revisionOf(call), decisions)
  })

  api.signedIn('POST', `${root}/:day/overrule`, (call) => {
    const symbols = readTexts('symbols', call.body['symbols'], MAX_ROWS)
    return daysOf(call).overrule(dayOf(call), revisionOf(call), symbols)
  })
}

/**
 * Without a day there is nothing to show, as when an id is remembered but its day is gone. The
 * client gets the same failure as for a cleared ledger.
 */
function answerShot(day: HoldingDay | null): ShotAnswer {
  if (!day) throw new Failure('REVIEW_LEDGER_CLEARED')
  return { day, read: {} }
}

function dayOf({ params }: SignedInCall): string {
  return readDate('day', params['day'])
}

/**
 * A request without a revision is refused here, since it would leave no way to tell whether it
 * builds on the present state.
 */
function revisionOf({ body }: SignedInCall): number {
  const revision = readWhole('revision', body['revision'])
  if (revision === undefined) throw new InvalidField('revision', 'is missing')
  return revision
}

function readPicture(value: unknown): Buffer {
  const image = readRecord('image', value)
  readChoice('mime', image['mime'], ['image/png', 'image/jpeg'])
  // Node skips characters that aren't Base64 instead of throwing, so broken data surfaces only at
  // the check of the picture itself.
  const picture = Buffer.from(readText('data', image['data'], MAX_BODY_BYTES), 'base64')
  if (!isReadable(picture)) throw new Failure('REVIEW_WORKFLOW_BAD_INPUT')
  return picture
}

/**
 * Only the name is required. Other fields that are undefined or null are left out of the row, so a
 * user can save a list that is only partly filled in. The title comes from the catalogue and is
 * never taken from the request.
 */
function readRow(value: unknown, titleOf: (symbol: string) => string | undefined): EditedRow {
  const { name, symbol, quantity, cost } = readRecord('Each item of rows', value)
  const row: EditedRow = { name: readFilledText('name', name) }
  if (symbol !== undefined && symbol !== null) {
    row.symbol = readText('symbol', symbol)
    row.title = isHoldingDaySymbol(row.symbol) ? titleOf(row.symbol) : undefined
  }
  if (quantity !== undefined && quantity !== null) row.quantity = readPositive('quantity', quantity)
  if (cost !== undefined && cost !== null) row.cost = readPositive('cost', cost)
  return row
}

/**
 * Zero is refused as well as negative numbers, while fractions such as 0.5 pass.
 */
function readPositive(name: string, value: unknown): number {
  if (!isFiniteNumber(value) || value <= 0) throw new InvalidField(name, 'must be a number above 0')
  return value
}

function readDecision(value: unknown): AbsentDecision {
  const { symbol, isHeld } = readRecord('Each item of absent', value)
  // A missing answer must not pass for "no longer held", which would clear the position.
  if (typeof isHeld !== 'boolean') throw new InvalidField('isHeld', 'must be true or false')
  return { symbol: readFilledText('symbol', symbol), isHeld }
}
