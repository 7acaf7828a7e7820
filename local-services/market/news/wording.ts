import type { OutputFigures, PriceFigures } from '#local-services/market/macro/releases.ts'
import type { Happening } from './happenings.ts'
import type { Theme } from './themes.ts'

export interface Story {
  title: string
  content: string
}

interface CompanyNotice {
  name: string
  currency: string
}

/** A quarter by itself, except that the last report of a year tells of all of it. */
export interface ReportNotice extends CompanyNotice {
  year: number
  quarter: number
  revenue: number
  netIncome: number
  /** In percent, from the same time of the year before; undefined without it. */
  revenueGrowth: number | undefined
}

export interface PayoutNotice extends CompanyNotice {
  year: number
  /** For each share. */
  cash: number
  newShares: number
  /** Written YYYY-MM-DD. */
  recordDate: string
  exDate: string
}

/** Each kind of event can be told in several ways, which take turns, so that no two neighbours sound alike. */
export interface Wording {
  happenings: { [Kind in Happening['kind']]: ((event: Extract<Happening, { kind: Kind }>) => Story)[] }
  prices: (figures: PriceFigures) => Story
  output: (figures: OutputFigures) => Story
  /** The evening news of state television: a field of policy, and what is said of it. */
  television: ((theme: Theme) => Story)[]
  sources: { news: string; major_news: string; cctv_news: string; anns_d: string }
  announcements: {
    unusualMoves: (notice: { name: string; isRise: boolean; changePct: number; close: number }) => Story
    firstDay: (name: string) => Story
    report: (notice: ReportNotice) => Story
    payout: (notice: PayoutNotice) => Story
  }
}
