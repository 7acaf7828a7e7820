/*
 * Looks up the everyday names of an instrument by its symbol, and apart from them the words that
 * ask for its price. Both tables hold names joined by a bar, which are split and given a
 * traditional Chinese form on the way out. The lookup is exact, so a key must match the
 * catalogue's symbol to the letter.
 */
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'

/** What people call an index, a currency pair, a commodity or a coin beside its name in the catalogue, by its symbol. */
const USUAL_NAMES: Record<string, string> = {
  '000001.SH':
    '上证|上证综指|沪指|上证综合指数|Shanghai Composite|上海総合|上海総合指数|상해종합|상하이종합|상해종합지수|상하이종합지수',
  '399001.SZ': '深成指|深证指数|深指',
  '000300.SH': 'CSI300|沪深300指数',
  '000016.SH': '上证50指数',
  '000905.SH': '中证500指数',
  '000852.SH': '中证1000指数',
  '899050.BJ': '北证50指数',
  '399006.SZ': '创业板指数|创指',
  '000688.SH': '科创50指数|STAR50',
  'HSI.HK': '恒指|恒生|Hang Seng|ハンセン指数|항셍지수|항셍',
  'HSCEI.HK': '国企指数|H股指数',
  'HSTECH.HK': '恒生科技|恒科|恒生科指',
  SPX: '标普|标普500指数|标普指数|S&P|S&P500|SP500|SP 500|S&P 500 index|S&P500種|에스앤피500',
  IXIC: '纳指|纳斯达克|纳斯达克指数|那斯达克|Nasdaq|Nasdaq index|ナスダック|나스닥',
  DJI: '道指|道琼斯|道琼斯指数|道琼|Dow|Dow Jones|ダウ|ダウ平均|다우|다우지수|다우존스',
  JPN225: '日经|日经225|日经指数|日経|日経平均|日経225|Nikkei|Nikkei 225|닛케이',
  GER40: 'DAX|德国DAX|DAX指数',
  UK100: 'FTSE|FTSE 100|富时100',
  FRA40: 'CAC|CAC 40|法国CAC40',
  EU50: 'Euro Stoxx 50|Stoxx 50|欧洲斯托克50',
  AUS200: 'ASX 200|澳洲200',
  'EUR/USD': '欧元兑美元|欧元美元|EUR USD|euro dollar|ユーロドル|유로달러',
  'GBP/USD': '英镑兑美元|英镑美元|GBP USD|pound dollar|ポンドドル|파운드달러',
  'AUD/USD': '澳元兑美元|澳元美元|AUD USD|aussie dollar|豪ドル米ドル',
  'NZD/USD': '纽元兑美元|新西兰元兑美元|NZD USD|kiwi dollar',
  'USD/JPY': '美元兑日元|美元日元|美元兑日圆|美元日圆|USD JPY|dollar yen|ドル円|달러엔|엔달러',
  'EUR/JPY': '欧元兑日元|欧元日元|EUR JPY|euro yen|ユーロ円|유로엔',
  'GBP/JPY': '英镑兑日元|英镑日元|GBP JPY|pound yen|ポンド円|파운드엔',
  'USD/CHF': '美元兑瑞郎|美元兑瑞士法郎|USD CHF|dollar franc',
  'USD/CAD': '美元兑加元|美元加元|USD CAD',
  'USD/CNH':
    '美元兑人民币|美元兑离岸人民币|美元人民币|离岸人民币|人民币兑美元|人民币汇率|USD CNH|USD CNY|USD/CNY|USDCNY|dollar yuan|ドル人民元|달러위안',
  'USD/SGD': '美元兑新元|美元兑新加坡元|USD SGD',
  'EUR/GBP': '欧元兑英镑|欧元英镑|EUR GBP|euro pound|ユーロポンド',
  'XAU/USD': '国际黄金|伦敦金|ゴールド|골드',
  'XAG/USD': '伦敦银|シルバー|실버',
  'WTI/USD': 'WTI原油|원유',
  'XBR/USD': '布伦特|布伦特原油|布油|Brent|Brent crude',
  CL1: '纽约原油',
  GC1: '纽约黄金',
  SI1: '纽约白银',
  'RB9999.SHF': '螺纹|rebar',
  'I9999.DCE': '铁矿|iron ore',
  'AU9999.SHF': '黄金期货',
  'AG9999.SHF': '白银期货',
  'BTC/USDT': 'BTC|大饼|比特幣|ビットコイン|비트코인|비트',
  'ETH/USDT': 'ETH|Ethereum|以太币|イーサリアム|イーサ|エーテル|이더리움|이더',
  'XRP/USDT': 'Ripple|リップル|리플',
  'DOGE/USDT': 'Doge|ドージコイン|ドージ|도지코인|도지',
  'SOL/USDT': 'SOL|ソラナ|솔라나',
  'LTC/USDT': 'LTC|ライトコイン|라이트코인',
  'SHIB/USDT': 'SHIB|Shiba',
}

/** What people call the price of a good. Unlike a name, it also tells what they ask for. */
const USUAL_PRICES: Record<string, string> = {
  'XAU/USD': '金价|国际金价|金価格|金の価格|金相場|금값|금가격|금 가격',
  'XAG/USD': '银价|国际银价',
  'WTI/USD': '油价|国际油价|유가|국제유가',
  'CU9999.SHF': '铜价',
}

/**
 * Includes the price words, after the names. A symbol may have only those: CU9999.SHF has no entry
 * among the names, yet still yields its word for the copper price.
 */
export function usualNamesOf(symbol: string): string[] {
  return [...inBothScripts(USUAL_NAMES[symbol]), ...usualPricesOf(symbol)]
}

/**
 * Kept apart so that a caller can tell a question about the price from a mere name.
 */
export function usualPricesOf(symbol: string): string[] {
  return inBothScripts(USUAL_PRICES[symbol])
}

/**
 * A symbol without an entry arrives as undefined and gives an empty list, so callers need no check
 * of their own.
 */
function inBothScripts(list: string | undefined): string[] {
  const names = list?.split('|') ?? []
  // Each name is followed by its traditional form. The set drops the second copy where the two are
  // equal, and repeats within one list, while keeping the order of first appearance.
  return [...new Set(names.flatMap((name) => [name, traditionalName(name)]))]
}
