/*
 * Reads one page of a board's members. The question is checked before anything is sent, and the
 * reply has to repeat the plate, page and limit that were asked, or it fails with status 502.
 * Members without a symbol or a name are then dropped, and figures that aren't finite numbers
 * become null.
 */
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { MAX_MEMBER_PAGES, MEMBER_PAGE_ROWS, type OverviewLanguage } from '#packages/core/wire/marketBoards.ts'
import { getDataKlineJson } from '#services/data/dataKlineClient.ts'

const MAX_CODE_LENGTH = 100

export interface PlateMembersPage {
  plate: string
  page: number
  total: number
  members: { symbol: string; name: string; changePct: number | null; last: number | null }[]
}

/** The members of a board of another market, 50 a page. */
export async function fetchPlateMembers(
  plate: string,
  page: number,
  lang: OverviewLanguage,
  signal?: AbortSignal,
): Promise<PlateMembersPage> {
  if (!plate || plate.length > MAX_CODE_LENGTH) throw invalidQuery('Invalid plate code')
  // Pages count from 1, so 0, 1.5 and `NaN` are refused with status 400 and no request is made.
  if (!Number.isInteger(page) || page < 1 || page > MAX_MEMBER_PAGES) throw invalidQuery('Invalid market page')
  const query = new URLSearchParams({ plate, page: String(page), limit: String(MEMBER_PAGE_ROWS), lang })
  const reply: unknown = await getDataKlineJson(`${DATA_ROUTES.plateMembers}?${query}`, signal)
  // Compared strictly: a page sent back as the text `"1"` doesn't match the number 1.
  const isAnswer = isPlainRecord(reply) && reply['plate'] === plate && reply['page'] === page
  if (!isAnswer || reply['limit'] !== MEMBER_PAGE_ROWS || !Array.isArray(reply['members'])) {
    throw new HttpError('Invalid market boards response', { status: 502, code: 'INVALID_MARKET_BOARDS_RESPONSE' })
  }
  const numberOf = (value: unknown) => (isFiniteNumber(value) ? value : null)
  // Cut to the page size before the nameless are dropped, so a page can hold fewer members than
  // its limit without being the last.
  const members = listOf(reply['members'])
    .slice(0, MEMBER_PAGE_ROWS)
    .map((member) => fieldsOf(member))
    .map(({ symbol, name, change_pct: change, last }) => {
      return { symbol: trimmedText(symbol), name: trimmedText(name), changePct: numberOf(change), last: numberOf(last) }
    })
    .filter(({ symbol, name }) => symbol && name)
  // A total of 12.9 gives 12, and -3 or a missing one gives 0. It is the service's figure and
  // isn't lowered for dropped members.
  return { plate, page, total: Math.max(0, Math.floor(numberOf(reply['total']) ?? 0)), members }
}

function invalidQuery(message: string): HttpError {
  return new HttpError(message, { status: 400, code: 'INVALID_MARKET_BOARDS_QUERY' })
}
