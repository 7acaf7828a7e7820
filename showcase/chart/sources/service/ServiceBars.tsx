/*
 * Shows the controls and readouts for a chart that is fed by the bar service. The controls wait
 * until the session is settled, then the typed text is resolved to an instrument. The instrument,
 * the timeframe and the live switch together define one feed, and a change to any of them replaces
 * that feed. The feed sends back partial reports, which are merged into the readouts.
 */
import { useEffect, useRef, useState } from 'react'
import { formatChangeText, formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { KlineIndexedDbCache } from '#market-data/bars/cache/KlineIndexedDbCache.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { isCanonicalInstrumentId } from '#market-data/instruments/instrumentLookup.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import { useQuote } from '#market-data/quotes/useQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { startSession } from '#services/auth/startSession.ts'
import { Actions, Readout, Select, TextField, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { readSetting, useSetting } from '#showcase/chart/controls/useSetting.ts'
import { requestHistory } from '#showcase/chart/sources/historyRequests.ts'
import { ServiceFeed, type FeedReport } from './ServiceFeed.ts'

const TIMEFRAMES = [...BAR_INTERVALS, 'custom_45m', 'custom_3H']
const REPORT_LABELS = ['Read', 'Quality', 'Span', 'Service'] as const

/** The page has the session of its origin, as the product has. */
export function ServiceBars({ chart }: SectionProps) {
  useEffect(() => startSession(), [])
  // Null means that the session is not settled yet. Any other value tells one viewer from another.
  const viewer = useAuthStore(({ isHydrated, isRestoring, user }) =>
    isHydrated && !isRestoring ? (user?.id ?? '') : null,
  )
  // The key builds the controls anew when the viewer changes, so the default timeframe and the
  // feed follow the new sign-in state.
  return viewer === null ? null : <SeriesControls key={viewer} chart={chart} isSignedIn={viewer !== ''} />
}

function SeriesControls({ chart, isSignedIn }: SectionProps & { isSignedIn: boolean }) {
  const [text, setText] = useSetting('symbol', 'BTC/USDT')
  const [asked, choose] = useSetting('timeframe', isSignedIn ? '1m' : '1d')
  const [isLive, setLive] = useState(readSetting('live') !== 'off')
  const [report, setReport] = useState<FeedReport>({})
  const { stock, failure } = useInstrument(text)
  // Kept in a ref because only the button needs it, and a new feed should cause no render by
  // itself.
  const feed = useRef<ServiceFeed>(undefined)
  const timeframe = normalizeTimeframe(asked)
  const offered = TIMEFRAMES.filter((option) => isTimeframeSupported(stock, option))

  // One feed per combination of the dependencies. The cleanup disposes the old feed before it
  // empties the chart and the report, so a late answer cannot fill them again.
  useEffect(() => {
    if (!stock) return undefined
    // A report names only the labels that changed. For example, `{ Read: 'Loading…', Service: ''
    // }` leaves Quality and Span as they were.
    const onReport = (news: FeedReport) => setReport((shown) => ({ ...shown, ...news }))
    const opened = (feed.current = new ServiceFeed(chart, { stock, timeframe, isLive, onReport }))
    return () => {
      opened.dispose()
      feed.current = undefined
      chart.setCandles([])
      setReport({})
    }
  }, [chart, stock, timeframe, isLive])

  // A failed lookup opens no feed, so its message stands in for the whole report.
  const shown = failure ? { Service: getErrorDetail(failure).message } : report
  return (
    <>
      <TextField label="Instrument" value={text} onEnter={setText} />
      <Select label="Timeframe" choice={{ options: [...new Set([...offered, timeframe])], value: timeframe, choose }} />
      <Toggle name="live" label="Live" initial apply={setLive} />
      <Readout label="Identifier">{stock?.instrumentId}</Readout>
      <QuoteReadout stock={stock} />
      {REPORT_LABELS.map((label) => (
        <Readout key={label} label={label}>
          {shown[label]}
        </Readout>
      ))}
      <Actions actions={{ 'Read again': () => void feed.current?.read(), 'Load history': requestHistory }} />
    </>
  )
}

function QuoteReadout({ stock }: { stock: StockInfo | undefined }) {
  const quote = useQuote(stock)
  const price = formatInstrumentPrice(quote?.price, stock?.market, stock?.code)
  return <Readout label="Quote">{quote && `${price} · ${formatChangeText(quote.changePercent, 2)}%`}</Readout>
}

/**
 * Resolves the text and remembers which text the answer belongs to. `found` keeps one `stock`
 * object between renders, which matters because the feed is opened again whenever that object
 * changes.
 */
function useInstrument(text: string): { stock?: StockInfo | undefined; failure?: unknown } {
  const [found, setFound] = useState<{ text: string; stock?: StockInfo; failure?: unknown }>()
  useEffect(() => {
    // Cleared by the cleanup, so an answer to an earlier text that arrives late is dropped.
    let isCurrent = true
    findInstrument(text).then(
      (stock) => isCurrent && setFound({ text, stock }),
      (failure: unknown) => isCurrent && setFound({ text, failure }),
    )
    return () => void (isCurrent = false)
  }, [text])
  // Right after the text changes, `found` still answers the old one. Returning nothing for that
  // time closes the old feed instead of showing it under the new text.
  return found?.text === text ? found : {}
}

/** What a text has named is kept in the database, so that the instrument also opens while the catalogue is out of reach. */
async function findInstrument(text: string): Promise<StockInfo> {
  const database = KlineIndexedDbCache.getInstance()
  // The key ignores case and outer spaces: ` btc/usdt ` and `BTC/USDT` share one entry.
  const symbol = text.trim().toLowerCase()
  const stored = await database.getStock(symbol)
  if (stored) return stored
  const instrumentId = await resolveInstrumentId(
    isCanonicalInstrumentId(text) ? { instrumentId: text } : { code: text },
  )
  const stock = catalogInstrumentToStockInfo(findRegisteredInstrument(instrumentId)!)!
  // Stored under the typed text instead of the instrument's own symbol, since that is the key
  // looked up above. The write is not awaited, so it does not delay the chart.
  void database.setStock({ ...stock, symbol })
  return stock
}
