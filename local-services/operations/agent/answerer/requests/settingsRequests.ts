// Requests about how the program looks and behaves.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { anyWord, holdsAny, keysIn, onlyKeyIn } from '#local-services/operations/agent/answerer/words.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { OTHER_SETTINGS } from '#local-services/operations/agent/wording/refusals.ts'
import en from '#locales/settings/tabs/en.ts'
import ja from '#locales/settings/tabs/ja.ts'
import ko from '#locales/settings/tabs/ko.ts'
import zhCN from '#locales/settings/tabs/zh-CN.ts'
import zhTW from '#locales/settings/tabs/zh-TW.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR, PRICE_COLOR_PRESETS } from '#packages/core/theme/themes.ts'
import type { RequestHandler } from './ClauseRequest.ts'
import { colorIn, partsBeside, withoutLooks } from './looks.ts'
import { ALL_VERBS, saysOnly } from './verbs.ts'
import { chartTypeIn } from './chartChoicesInRequest.ts'

const DARK = anyWord(
  '深色|暗色|黑色|黑底|暗黑|夜间|暗一点|暗点|深一点|调暗|弄黑|背景[^，。]{0,3}黑|dark|darker|night mode|night theme|black background|background black|ダーク|暗い|暗く|夜間|黒い?背景|背景を?黒|다크|어두운|어둡게|검은 배경|배경을? ?[검까]',
)
const LIGHT = anyWord(
  '浅色|亮色|白色|白底|白天模式|日间|亮一点|亮点|浅一点|背景[^，。]{0,3}白|light|lighter|bright|day mode|day theme|white background|white(?= background)|white(?= theme)|background white|ライト|明るい|明るく|白い?背景|背景を?白|라이트|밝은|밝게|하얀 배경|배경을? ?흰|배경을? ?하[얀얗]',
)
/** Where rising prices are green. */
const ABROAD = /(?:美股|国外|欧美)[^，。]{0,4}(?:颜色|配色|习惯|一样)|(?:颜色|配色|涨跌)[^，。]*(?:美股|国外|欧美)/i
/** "红绿颜色对调", "swap red and green" */
const SWAPPED =
  /^(?=.*(?:红.?绿|绿.?红|涨.{0,2}跌|阳线?.?阴线|\bred\b.*\bgreen\b|\bgreen\b.*\bred\b|\b(?:up|rising) and (?:down|falling) (?:candle|bar|price|colou?r)s?\b|\b(?:candle|price) colou?rs\b|\bcolou?rs of (?:the )?(?:candle|price)s?\b|(?:価格|ローソク足)の色|(?:가격|캔들) ?색|赤.?緑|緑.?赤|上昇.{1,3}下落|陽線.?陰線|빨.*(?:초록|녹)|(?:초록|녹).*빨|상승.*하락|양봉.*음봉))(?=.*(?:[对互][调换]|交换|[反换倒掉]过来|反[一了]?下|相反|颠倒|换一下|\b(?:swap|reverse|flip|invert|switch(?=.*\band\b)(?!.*\boff\b))\b|入れ替え|逆|反対|바꿔|반대))/im
/** What rises, and what falls. */
const DIRECTIONS =
  /(?<up>上?涨|阳线|\b(?:up|ris(?:ing|es?)|gains?)\b|上昇|上がる|陽線|상승|오르|양봉)|下?跌|阴线|\b(?:down|fall(?:ing|s)?)\b|下落|下がる|陰線|하락|음봉/gi
/** "Make the default colours of indicators brighter" is about no theme. */
const NO_THEME =
  /指[标標]|画线|[声音]|字[体号]|编辑器|\b(?:indicators?|sounds?|font|text|editor|candles?)\b|音|文字|글자|글씨|소리/i
const TOO_MUCH = /\btoo (?:bright|dark|light)\b|太[亮暗黑白]/gi
/** "New charts shall have hollow candles" leaves those that are open. */
export const NEW_CHARTS = /新开?的?图|\bnew charts?\b|新しいチャート|새 차트/i
const DEFAULTS = /默认|预设|\bdefaults?\b|デフォルト|기본/i
/** "Set my default timeframe to weekly" and "dark theme on the right chart only" change no chart. */
const OF_PROGRAM =
  /\bdefault (?:time ?frame|interval|period)\b|\b(?:dark|light) (?:theme|mode) (?:on|for) [^,.]*\bchart\b/i
/** "提醒别响，只弹窗": how alerts are told is set for all of them. */
const WITHOUT_SOUND =
  /^(?!.*\d)(?=.*(?:弹窗|\bpop-?ups?\b|ポップアップ|팝업))(?=.*(?:响|声|静音|\b(?:sounds?|beep\w*|silent\w*|mute|ring\w*|noise)\b|音|소리))/is
/** "Candles back to the default colors" */
const RESETS_COLORS =
  /(?=.*(?:K[线棒]|蜡烛|涨跌|\b(?:candles?|prices?)\b|ローソク足|캔들))(?=.*(?:\bcolou?rs?\b|色|색)).*(?:默认|预设|恢复|还原|原来|\b(?:defaults?|original|reset)\b|デフォルト|元[にの]|기본|원래)/i

const TAB_NAMES: Texts<typeof en> = { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko }
/** Where the user finds other settings. */
const TABS = {
  shortcuts: /快捷键|快速键|\b(?:shortcuts?|keys?|keyboard)\b|ショートカット|단축키/i,
  language:
    /语言|[中英日韩]文|[英日韩][语語]|[简簡繁]体|\b(?:language|english|chinese|japanese|korean|french|german)\b|言語|日本语|日本語|中国語|언어|한국어|영어/i,
  alerts:
    /声音|提示音|音效|铃|静音|通知|响|弹窗|ポップアップ|팝업|\b(?:sounds?|beep\w*|mute|notifications?|quieter|vibrate|pop-?ups?)\b|音|소리|알림/i,
  drawing: /画线|绘图|\b(?:drawings?|new lines)\b|描画|드로잉|선 그/i,
  chart: /K[线棒]|蜡烛|[阳陽阴陰][线線]|十字|\b(?:candles?|crosshair|chart)\b|ローソク足|チャート|캔들|차트/i,
} satisfies Partial<Record<keyof typeof en, RegExp>>

/** Whether a part of a question is about the program, whatever else it sounds like. */
export function isOfProgram(text: string, question: string): boolean {
  if (SWAPPED.test(text) || saysPriceColors(text)) return true
  return OF_PROGRAM.test(text) || (WITHOUT_SOUND.test(question) && TABS.alerts.test(text))
}

/** "Rising candles red", "阴线用绿色" */
export function saysPriceColors(text: string): boolean {
  const isColored = colorIn(text) !== undefined && holdsAny(text, DIRECTIONS)
  return isColored && saysOnly(withoutLooks(text), DIRECTIONS, OF_CANDLES, ...ALL_VERBS)
}
const OF_CANDLES = /\b(?:candles?|bars?|prices?|ones?)\b|K线|的|用|は/gi

/** The theme, the colors of rising and falling prices, and how new charts are drawn. Of others, it tells the place. */
export const changeSettings: RequestHandler = async (answering, { text, details }) => {
  const priceColors = priceColorsIn(answering, text)
  const isOfNew = DEFAULTS.test(text) || NEW_CHARTS.test(text)
  const chartType = isOfNew && !RESETS_COLORS.test(text) ? chartTypeIn(text, { isAsked: false }) : undefined
  const theme = onlyKeyIn(text.replace(TOO_MUCH, ' '), { dark: DARK, light: LIGHT })
  const brightness = NO_THEME.test(text) ? undefined : theme
  details.takeLook(({ color }) => priceColors !== undefined || color === '#ffffff')
  const [tab] = keysIn(answering.quote, TABS)
  if (priceColors ?? chartType ?? brightness)
    await answering.use('change_settings', { priceColors, chartType, brightness })
  else answering.say(OTHER_SETTINGS, { tab: tab ? ` › ${TAB_NAMES[answering.reading.language][tab]}` : '' })
}

/** "红涨绿跌", "green for up", "up candles blue and down candles orange". The last one counts: "change red up to green up". */
function priceColorsIn({ reading }: Answering, text: string) {
  const { up = EDITION_UP_COLOR, down = EDITION_DOWN_COLOR } = reading.request.clientSettings?.priceColors ?? {}
  if (ABROAD.test(text)) return 'green_up'
  const spelt = text.replaceAll(/([红绿])色?/g, '$1色')
  const named = [...spelt.matchAll(DIRECTIONS)]
  const parts = partsBeside(spelt, named, (before) => colorIn(before) !== undefined)
  const colors = named.map(({ groups }, place) => ({ [groups?.['up'] ? 'up' : 'down']: colorIn(parts[place]!) }))
  const areSwapped = SWAPPED.test(text) && !colors.some(({ up: rising, down: falling }) => rising ?? falling)
  const wanted: { up?: string; down?: string } = areSwapped
    ? { up: down, down: up }
    : Object.assign(RESETS_COLORS.test(text) ? { up: EDITION_UP_COLOR, down: EDITION_DOWN_COLOR } : {}, ...colors)
  if (!wanted.up && !wanted.down) return undefined
  const preset = (['red_up', 'green_up'] as const).find((name) => {
    const its = PRICE_COLOR_PRESETS[name]
    return (wanted.up ?? its.up) === its.up && (wanted.down ?? its.down) === its.down
  })
  // "Make the rising candles blue" leaves the others as they are.
  return preset ?? { up: wanted.up ?? up, down: wanted.down ?? down }
}
