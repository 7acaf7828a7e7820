import { boardsOf, isMember, type Board, type BoardKind } from '#local-services/market/catalogue/boards.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'

/** How a share stands at some time of a day. */
export interface ShareStanding {
  share: Instrument
  day: Day
  price: number
  /** In percent, from the previous close. */
  changePct: number
  turnover: number
}

export interface BoardStanding<Member extends ShareStanding = ShareStanding> {
  board: Board
  members: Member[]
  /** The change of the members' market value, in percent. */
  changePct: number
  turnover: number
  marketCap: number
  /** The member that rose most. */
  leader: Member
}

export function marketCapOf({ share, day, price }: ShareStanding): number {
  return price * booksOf(share).sharesOn(day).total
}

/** Sums the shares of a market up by its boards, the strongest board first. A board without any of them is left out. */
export function boardStandings<Member extends ShareStanding>(
  shares: readonly Member[],
  market: string,
  kind?: BoardKind,
): BoardStanding<Member>[] {
  const standings = boardsOf(market, kind).flatMap((board) => {
    const members = shares.filter(({ share }) => isMember(board, share))
    if (members.length === 0) return []
    const sumOf = (valueOf: (member: Member) => number) => members.reduce((sum, member) => sum + valueOf(member), 0)
    const marketCap = sumOf(marketCapOf)
    return {
      board,
      members,
      changePct: 100 * (marketCap / sumOf((member) => marketCapOf(member) / (1 + member.changePct / 100)) - 1),
      turnover: sumOf(({ turnover }) => turnover),
      marketCap,
      leader: members.reduce((lead, other) => (other.changePct > lead.changePct ? other : lead)),
    }
  })
  return standings.sort((a, b) => b.changePct - a.changePct)
}
