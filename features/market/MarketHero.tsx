/*
 * Renders the head of the market tab from two contexts: the instrument gives name, code and market
 * group, and the quote gives price and change. Both live texts go through LiveFigure, and the sign
 * of the change marks the elements around them. What isn't known is left out, and without a price
 * the change is left out too.
 */
import { formatChangeText, formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { marketGroupOf } from '#market-data/quotes/watchlist/watchlistMarketGroup.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { LiveFigure } from './LiveFigure.tsx'
import { useMarketInstrument } from './MarketInstrument.ts'
import { useMarketQuote } from './MarketQuoteContext.ts'

/** Name, price and change. Nothing below repeats them. */
export function MarketHero() {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stock = useMarketInstrument()
  const { lastCandle, quoteSnapshot, change, changePercent } = useMarketQuote()
  const { market, code } = stock
  const displayCode = writtenCodeText(stock)
  const name = nameOf(stock) || displayCode
  // A snapshot whose price is 0 isn't replaced by the candle's close, since ?? lets 0 pass. The
  // next line then hides the price.
  const price = quoteSnapshot?.price ?? lastCandle?.close
  const hasPrice = price !== undefined && price > 0
  const sign = Math.sign(change ?? 0)
  // The decimals are those of the price, so a price of 10.50 stands beside −0.50. A change of 0 is
  // finite and is shown, while null gives an empty text and so no element.
  const changeText =
    hasPrice && isFiniteNumber(change)
      ? withRealMinus(formatChangeText(change, instrumentPriceDecimals(price, market, code)))
      : ''
  const group = marketGroupOf(stock)
  return (
    <header className="market-hero" data-guide-target="market-key-info">
      <h2 title={name}>{name}</h2>
      <span className="market-hero__price" data-sign={sign}>
        {hasPrice && <LiveFigure text={formatInstrumentPrice(price, market, code)} />}
      </span>
      <span className="market-hero__subject">
        {name !== displayCode && displayCode}
        {group !== 'OTHER' && <Badge>{t(`rightPanel.markets.${group}`)}</Badge>}
      </span>
      {changeText && (
        <span data-sign={sign}>
          <LiveFigure text={`${changeText} ${withRealMinus(formatPercentLabel(changePercent))}`} />
        </span>
      )}
    </header>
  )
}
