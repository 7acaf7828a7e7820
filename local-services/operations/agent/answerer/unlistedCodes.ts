import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { readWrittenCode } from '#packages/core/instruments/spelling/readWrittenCode.ts'
import { figuresNotTold } from './figureWords.ts'
import { TOPIC_WORDS } from './topicWords.ts'
import { holdsAny } from './words.ts'

/** What traders and everybody else write in capitals and what is no instrument. Figures and indicators have their own lists. */
const SHORT_FORMS = new Set(
  [
    // Of charts, strategies and orders.
    'ADTV AH AR ATH ATL BB BC BOS BU BUY CAGR CHOCH CROSS DCA DD DEA DI DIF FIB FVG HH HL HOD HTF JAC LH LL LOD LPS LPSY',
    'LTF MDD MSS MTF OB OCO OHLC OHLCV OTC PF PH PL PM PNL POC PRZ PS PSY PTS ROI RR RTH SC SELL SL SMC SOS SOW ST',
    'TP TTM UT UTAD VAH VAL VPVR WR YOY YTD MTD QOQ MOM',
    // Of companies, their papers and those who watch over them.
    'ADR AGM BPS CEO CFO COO CTO CITIC CSRC DART EDGAR ESG ETF ETFS ETN EV FCA FRB IPO IR JGB KODEX LHB LOF LP NAV',
    'QDII QFII REIT REITS RNS SEC SPAC SSE SZSE HKEX NYSE TOB TSE AMEX CME CFTC ICO DAO NFT',
    // Of the economy and its offices.
    'BOE BOJ BOK CPI ECB EU FED FOMC FX FY GDP IMF LPR MLF NFP OPEC PBOC PCE PMI PPI RBA RBI RRR SNB UK US USA VAT',
    'CNY EUR GBP HKD JPY KRW RMB TWD USD USDT UST WTO MSCI NY SIX TOPIX FTSE',
    // Of days and hours.
    'AM BST CET CST EDT EST ET GMT GW HK HKT JST KST MLK PDT PST UTC FRI MON SAT SUN THU TUE WED',
    // Of everyday life and computers.
    'AI API APA ASAP BTW CAD CPO CSV FAQ FYI GPT HD ID IDK IMO IRP LINE LLM LOL NISA NOT NOW OK OMG PC PDF PLS PNG PPT PRO',
    'QQ SMS SVG TLDR TV UI URL VIP VPN VS WTF',
  ].flatMap((line) => line.split(' ')),
)

/** Also BRK.B. */
const CODE = /(?<![\w.:/&+-])[A-Z]{2,5}(?:\.[AB])?(?!\.?[\w:/&])/g
/** Somebody who writes everything in capitals marks no codes by them. */
const NOT_IN_CAPITALS = /[\p{Ll}\p{Lo}]/u

/**
 * "Is RIVN up today?": capitals that mean nothing else are the code of an instrument, also where none is listed under it.
 * `rest` is what nothing else has read of the question.
 */
export function unlistedCodesIn(rest: string, question: string): string[] {
  if (!NOT_IN_CAPITALS.test(question)) return []
  return [...new Set(rest.match(CODE))].filter((word) => {
    const isOther = SHORT_FORMS.has(word) || INDICATOR_META_MAP.has(word) || holdsAny(word, TOPIC_WORDS)
    return !isOther && figuresNotTold(word, '').length === 0
  })
}

/** Whether a text is a code with its exchange, such as NYSE:KO or KO.US. This can mean nothing but an instrument. */
export function namesExchange(text: string): boolean {
  return (/^[a-z]+:/i.test(text) || /^[A-Z]+\.[A-Z]+$/.test(text)) && readWrittenCode(text).market !== undefined
}
