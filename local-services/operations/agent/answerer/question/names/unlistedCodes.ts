import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { readWrittenCode } from '#packages/core/instruments/spelling/readWrittenCode.ts'
import { figuresNotTold } from '#local-services/operations/agent/answerer/question/figureWords.ts'
import { mayBeCompany } from './rareNames.ts'
import { TOPIC_WORDS } from '#local-services/operations/agent/answerer/question/topicWords.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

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
    'BOE BOJ BOK CPI ECB EIA EU FED FOMC FX FY GDP IMF LPR MLF NFP OPEC PBOC PCE PMI PPI RBA RBI RRR SNB UK US USA VAT',
    'CNY EUR GBP HKD JPY KRW RMB TWD USD USDT UST WTO MSCI NY SIX TOPIX FTSE',
    // Of days and hours.
    'AM BST CET CST EDT EST ET GMT GW HK HKT JST KST MLK PDT PST UTC FRI MON SAT SUN THU TUE WED',
    // Of everyday life and computers.
    'AI API APA ASAP BTW CAD CPO CSV FAQ FYI GPT HD ID IDK IMO IRP LINE LLM LOL NISA NOT NOW OK OMG PC PDF PLS PNG PPT PRO',
    'QQ SMS SVG TLDR TV UI URL VIP VPN VS WTF',
    // English words within sentences of other languages.
    'APP ATM BRO FALSE GAP OPEN PHASE PIVOT PLZ TRUE VOL',
  ].flatMap((line) => line.split(' ')),
)

/** Also BRK.B. */
const CODE = /(?<![\w.:/&+-])[A-Z]{2,5}(?:\.[AB])?(?!\.?[\w:/&])/g
/** Beside Chinese, Japanese or Korean, letters are a code in any case: "pdd财报". */
export const EASTERN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u
const SMALL_CODE = /(?<![\w.:/&+@'’-])[a-z]{3,5}(?![\w:/&.'’-])/g
export const BOARD = /板块|概念|行业|セクター|テーマ|업종|테마/
/** Somebody who writes everything in capitals marks no codes by them. */
const NOT_IN_CAPITALS = /[\p{Ll}\p{Lo}]/u

/**
 * "Is RIVN up today?": capitals that mean nothing else are the code of an instrument, also where none is listed under it.
 * `rest` is what nothing else has read of the question.
 */
export function unlistedCodesIn(rest: string, question: string): string[] {
  if (!NOT_IN_CAPITALS.test(question)) return []
  const small = EASTERN.test(question) && !BOARD.test(question) ? rest.match(SMALL_CODE) : []
  return [...new Set([...(rest.match(CODE) ?? []), ...(small ?? [])])].filter((word) => {
    const code = word.toUpperCase()
    // "break 200提醒我" mixes languages.
    const isOther =
      (word !== code && !mayBeCompany(word)) ||
      SHORT_FORMS.has(code) ||
      INDICATOR_META_MAP.has(code) ||
      holdsAny(word, TOPIC_WORDS)
    return !isOther && figuresNotTold(word, '').length === 0
  })
}

/** Whether a text is a code with its exchange, such as NYSE:KO or KO.US. This can mean nothing but an instrument. */
export function namesExchange(text: string): boolean {
  return (/^[a-z]+:/i.test(text) || /^[A-Z]+\.[A-Z]+$/.test(text)) && readWrittenCode(text).market !== undefined
}

/** With these an English question begins, also where a name follows. */
const BEGINNINGS =
  'Is|Are|Was|Were|Has|Have|Had|Did|Does|Do|Can|Could|Would|Will|Should|When|Which|What|Who|Why|Where|How|Please|If|And|Or|But|For|On|In|At|Of|The|Show|Tell|Give|Any|Compare|Check'
/** Within a sentence, capitals mark a name. At its beginning they mark nothing, unless another name follows. */
const CAPITAL_NAME = new RegExp(
  `^(?!(?:${BEGINNINGS}) )[A-Z][a-z]+(?: [A-Z][a-z]+)+|(?<=[a-z,] )[A-Z][a-z]{2,}(?: [A-Z][a-z]+)*`,
  'g',
)
/** Places, peoples and feasts, which are no companies. */
const OTHER_NAMES =
  /^(?:Tokyo|Osaka|Seoul|Beijing|Shanghai|Shenzhen|Hong Kong|Taipei|Singapore|Sydney|London|Paris|Berlin|Frankfurt|Zurich|Copenhagen|Madrid|Milan|Toronto|New York|Asian?|China|Chinese|Japan(?:ese)?|Korean?|Europe(?:an)?|Americas?|American|German|French|British|English|Buddha|Easter|Christmas|Ascension.*|Whit|Qingming|Ramadan|Thanksgiving|Labou?r|Good|Saturdays?|Sundays?|Mondays?|Fridays?|Fed|Trump)$/

/** Indicators and shapes that go by the names of people, and others that are often written like names. */
const TRADE_NAMES =
  /^(?:Supertrend|Donchian|Elliott|Aroon|Vortex|Coppock|Chande|Connors|Hull|Camarilla|Woodie|Renko|Heikin|Heiken|Gann|Doji|Harami|Hammer|Hanging|Shooting|Marubozu|Gartley|Butterfly|Double|Triple|Head|Cup|Bull(?:ish)?|Bear(?:ish)?|Golden|Death|Dragon|Early|Mid|Late|Spring|Summer|Autumn|Winter|Level|Pivot|Order|Fair|Smart|Volume|Price|Market|Stock|Chart|Trend|Support|Resistance)\b/

/** "Has Zorblax risen?": the names in `rest`, which is what nothing else has read of an English question. */
export function capitalNamesIn(rest: string, question: string): string[] {
  return [...new Set(question.match(CAPITAL_NAME))].filter((name) => {
    return rest.includes(name) && !OTHER_NAMES.test(name) && !TRADE_NAMES.test(name)
  })
}
