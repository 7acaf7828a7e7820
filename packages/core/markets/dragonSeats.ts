/** Who trades through a seat of the dragon-tiger list, as far as its name tells. */
export type DragonSeatCategory = 'core-inst' | 'inst' | 'quant' | 'connect' | 'branch'

/** The seats without a branch, as the exchanges name them. Who stands behind them stays unknown. */
export const ANONYMOUS_SEATS = {
  /** Mutual funds and the social security fund, who hold for years. */
  fund: '公募基金专用',
  institution: '机构专用',
  shanghaiConnect: '沪股通专用',
  shenzhenConnect: '深股通专用',
} as const

/** Funds that trade by programs are connected at their broker's head office. */
export const HEAD_OFFICE = '总部'

/** The first pattern that matches decides. */
const CATEGORIES: [RegExp, DragonSeatCategory][] = [
  [/^(?:公募基金|社保基金|养老金)专用$/, 'core-inst'],
  [/^机构/, 'inst'],
  [/^[沪深]股通专用$/, 'connect'],
  [new RegExp(`${HEAD_OFFICE}$`), 'quant'],
]

export function dragonSeatCategory(name: string): DragonSeatCategory {
  return CATEGORIES.find(([pattern]) => pattern.test(name.trim()))?.[1] ?? 'branch'
}

export function isAnonymousSeat(name: string): boolean {
  return !['quant', 'branch'].includes(dragonSeatCategory(name))
}

/** A branch without the forms of its company, as the page shows it. */
export function shortSeatName(name: string): string {
  return name.replace(/(?:证券)?(?:股份)?有限(?:责任)?公司/, '').replace(/证券营业部$/, '')
}
