import type { OutputFigures, PriceFigures } from '#local-services/market/macro/releases.ts'
import type { Happening } from './happenings.ts'
import type { Theme } from './themes.ts'

export interface Story {
  title: string
  content: string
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
  }
}
