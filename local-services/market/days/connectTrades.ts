// The channel through which investors in Hong Kong trade mainland shares.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { hashText, mix, uniform } from '#local-services/market/random.ts'
import type { ShareDay } from './MarketDays.ts'

/** What the channel buys or sells of a share's turnover: on average, and how far a day strays from it. */
const SHARE_OF_TURNOVER = { least: 0.02, most: 0.09, swing: 0.3 }
const LEAN = { flow: 1.2, chance: 0.12 }

/** The channel takes no shares of Beijing, and no new listings. */
export function isInConnect({ assetClass, market, isNewListing }: Instrument): boolean {
  return assetClass === 'cn-stock' && market !== 'BJ' && !isNewListing
}

/** What the channel bought and sold of a share on a day, in whole yuan. */
export function connectTradesOf({ share, report }: ShareDay): { buy: number; sell: number } {
  if (!isInConnect(share)) return { buy: 0, sell: 0 }
  const key = hashText(`${share.displaySymbol} connect`)
  const usual = SHARE_OF_TURNOVER.least + (SHARE_OF_TURNOVER.most - SHARE_OF_TURNOVER.least) * uniform(key, -1) ** 2
  const amount = report.turnover * usual * (1 + SHARE_OF_TURNOVER.swing * (2 * uniform(key, report.day) - 1))
  const balance = (2 * report.boughtTurnover) / report.turnover - 1
  const lean = LEAN.flow * balance + LEAN.chance * (2 * uniform(mix(key, 1), report.day) - 1)
  return { buy: Math.round(amount * (1 + lean)), sell: Math.round(amount * (1 - lean)) }
}
