// Requests about how the program looks and behaves.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { anyWord, holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import en from '#locales/settings/tabs/en.ts'
import ja from '#locales/settings/tabs/ja.ts'
import ko from '#locales/settings/tabs/ko.ts'
import zhCN from '#locales/settings/tabs/zh-CN.ts'
import zhTW from '#locales/settings/tabs/zh-TW.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR, PRICE_COLOR_PRESETS } from '#packages/core/theme/themes.ts'
import { chartTypeIn } from './chartTypesInRequest.ts'
import type { RequestHandler } from './ClauseRequest.ts'
import { colorIn } from './looks.ts'

const DARK = anyWord(
  '深色|暗色|黑色|黑底|暗黑|夜间|暗一点|暗点|深一点|调暗|弄黑|背景黑|dark|darker|night mode|night theme|black background|ダーク|暗い|暗く|夜間|黒い?背景|다크|어두운|어둡게|검은 배경',
)
const LIGHT = anyWord(
  '浅色|亮色|白色|白底|白天模式|日间|亮一点|亮点|浅一点|light|lighter|bright|day mode|day theme|white background|ライト|明るい|明るく|白い?背景|라이트|밝은|밝게|하얀 배경',
)
/** Where rising prices are green. */
const ABROAD = /(?:美股|国外|欧美)[^，。]{0,4}(?:颜色|配色|习惯|一样)|(?:颜色|配色|涨跌)[^，。]*(?:美股|国外|欧美)/i
/** "红绿颜色对调", "swap red and green" */
const SWAPPED =
  /(?:红.?绿|绿.?红|涨跌)[^，。]{0,6}(?:[对互][调换]|交换|反过来|颠倒)|\b(?:swap|switch|reverse|flip)\b.*\b(?:red\b.*\bgreen|green\b.*\bred|(?:candle|price) colou?rs)\b|(?:赤.?緑|緑.?赤)[^、。]{0,6}(?:入れ替え|逆)|(?:빨.{1,6}(?:초록|녹)|(?:초록|녹).{1,6}빨)\S* ?(?:서로 )?(?:바꿔|반대)/i
/** What rises, and what falls. */
const DIRECTIONS =
  /(?<up>上?涨|阳线|\b(?:up|ris(?:ing|es?)|gains?)\b|上昇|上がる|陽線|상승|오르|양봉)|下?跌|阴线|\b(?:down|fall(?:ing|s)?)\b|下落|下がる|陰線|하락|음봉/gi
/** "Make the default colours of indicators brighter" is about no theme. */
const NO_THEME =
  /指[标標]|画[线線]|[声音]|字[体體号]|[编編]辑器|\b(?:indicators?|sounds?|font|text|editor|candles?)\b|音|文字|글자|글씨|소리/i
const TOO_MUCH = /\btoo (?:bright|dark|light)\b|太[亮暗黑白]/gi
/** "New charts shall have hollow candles" leaves those that are open. */
export const NEW_CHARTS = /新[开開]?的?图|\bnew charts?\b|新しいチャート|새 차트/i
const DEFAULTS = /默[认認]|预设|\bdefault\b|デフォルト|기본/i

const TAB_NAMES: Texts<typeof en> = { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko }
/** Where the user finds other settings. */
const TABS: readonly { tab: keyof typeof en; words: RegExp }[] = [
  { tab: 'shortcuts', words: /快捷键|快速键|\b(?:shortcuts?|keys?|keyboard)\b|ショートカット|단축키/i },
  {
    tab: 'language',
    words:
      /[语語]言|[中英日韩韓]文|[英日韩韓][语語]|[简簡繁][体體]|\b(?:language|english|chinese|japanese|korean|french|german)\b|言語|日本语|日本語|中国語|언어|한국어|영어/i,
  },
  {
    tab: 'alerts',
    words:
      /声音|提示音|音效|铃|静音|通知|响|響|\b(?:sounds?|beep\w*|mute|notifications?|quieter|vibrate|popups?)\b|音|소리|알림/i,
  },
  { tab: 'drawing', words: /画[线線]|绘图|\b(?:drawings?|new lines)\b|描画|드로잉|선 그/i },
  {
    tab: 'chart',
    words: /K[线線棒]|蜡烛|[阳陽阴陰][线線]|十字|\b(?:candles?|crosshair|chart)\b|ローソク足|チャート|캔들|차트/i,
  },
]
const OTHERS: Texts = {
  'zh-CN': '这里只能改主题、涨跌颜色和新图表的类型。其他能改的都在「设置{tab}」里。',
  'zh-TW': '這裡只能改主題、漲跌顏色和新圖表的類型。其他能改的都在「設定{tab}」裡。',
  en: 'Only the theme, the colours of rising and falling prices and the type of new charts can be changed here. All other settings stand under "Settings{tab}".',
  ja: 'ここで変更できるのは、テーマ、値上がり・値下がりの色、新しいチャートの種類だけです。ほかの設定はすべて「設定{tab}」にあります。',
  ko: "여기서는 테마, 상승·하락 색, 새 차트의 유형만 바꿀 수 있습니다. 다른 설정은 모두 '설정{tab}'에 있습니다.",
}

/** The theme, the colors of rising and falling prices, and how new charts are drawn. Of others, it tells the place. */
export const changeSettings: RequestHandler = async (answering, { text, quote, details }) => {
  const priceColors = priceColorsIn(answering, text)
  const wanted = text.replace(TOO_MUCH, ' ')
  const isDark = holdsAny(wanted, DARK)
  const namesBrightness = isDark !== holdsAny(wanted, LIGHT) && !NO_THEME.test(text)
  const chartType = DEFAULTS.test(text) || NEW_CHARTS.test(text) ? chartTypeIn(text, { isAsked: false }) : undefined
  if (priceColors) {
    details.takeLook()
    await answering.use('change_settings', { quote, priceColors })
  } else if (chartType) await answering.use('change_settings', { quote, chartType })
  else if (namesBrightness) await answering.use('change_settings', { quote, brightness: isDark ? 'dark' : 'light' })
  else tellPlace(answering, text)
}

function tellPlace(answering: Answering, text: string): void {
  const { language } = answering.reading
  const tab = TABS.find(({ words }) => words.test(text))?.tab
  answering.say(OTHERS, { tab: tab ? ` › ${TAB_NAMES[language][tab]}` : '' })
}

type PriceColors = keyof typeof PRICE_COLOR_PRESETS | { up: string; down: string }

/** "红涨绿跌", "green for up", "up candles blue and down candles orange". The last one counts: "change red up to green up". */
function priceColorsIn({ reading }: Answering, text: string): PriceColors | undefined {
  const { up = EDITION_UP_COLOR, down = EDITION_DOWN_COLOR } = reading.request.clientSettings?.priceColors ?? {}
  if (SWAPPED.test(text)) return asPreset({ up: down, down: up })
  if (ABROAD.test(text)) return 'green_up'
  const spelt = text.replaceAll(/([红绿])色?/g, '$1色')
  const named = [...spelt.matchAll(DIRECTIONS)]
  const isBehindColor = colorIn(spelt.slice(0, named[0]?.index)) !== undefined
  const colors = named.map(({ index, groups }, place) => {
    const beside = isBehindColor
      ? spelt.slice(named[place - 1]?.index, index)
      : spelt.slice(index, named[place + 1]?.index)
    return { [groups?.['up'] ? 'up' : 'down']: colorIn(beside) }
  })
  return asPreset(Object.assign({}, ...colors))
}

function asPreset({ up, down }: { up?: string; down?: string }): PriceColors | undefined {
  if (!up && !down) return undefined
  const preset = (['red_up', 'green_up'] as const).find((name) => {
    const colors = PRICE_COLOR_PRESETS[name]
    return (up ?? colors.up) === colors.up && (down ?? colors.down) === colors.down
  })
  return preset ?? (up && down ? { up, down } : undefined)
}
