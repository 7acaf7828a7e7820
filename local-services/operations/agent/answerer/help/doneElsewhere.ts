// What is done in other parts of the workspace, and not by asking for it.
import type { Texts } from '#local-services/operations/api/languages.ts'
import en from '#locales/settings/tabs/en.ts'
import ja from '#locales/settings/tabs/ja.ts'
import ko from '#locales/settings/tabs/ko.ts'
import zhCN from '#locales/settings/tabs/zh-CN.ts'
import zhTW from '#locales/settings/tabs/zh-TW.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { anyWord, keysIn } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * The sentences that send a user to the right part of the workspace, by destination and not by
 * kind of request: placeFor chooses among them, and one kind can lead to two places. "satisfies"
 * checks that each has its texts and still keeps the exact keys, so a misspelt PLACES.holdings
 * fails to compile.
 */
const PLACES = {
  compare: {
    'zh-CN': '对比在图表上方工具栏的「对比」里添加和移除。',
    'zh-TW': '比較在圖表上方工具列的「比較」裡新增和移除。',
    en: 'Comparisons are added and removed under "Compare" in the toolbar above the chart.',
    ja: '比較は、チャート上のツールバーの「比較」で追加・削除します。',
    ko: "비교는 차트 위 도구 모음의 '비교'에서 추가하고 제거합니다.",
  },
  review: {
    'zh-CN': '复盘和计划在右侧的「复盘」面板里写。',
    'zh-TW': '複盤和計畫在右側的「複盤」面板裡寫。',
    en: 'Notes and plans are written in the panel "Review" at the right.',
    ja: '振り返りと計画は、右側の「振り返り」パネルに書きます。',
    ko: "복기와 계획은 오른쪽 '복기' 패널에서 작성합니다.",
  },
  holdings: {
    'zh-CN': '交易和持仓在自选股旁的「持仓」里记录。',
    'zh-TW': '交易和持股在自選股旁的「持股」裡記錄。',
    en: 'Trades and holdings are recorded under "Holdings" beside the watchlist.',
    ja: '取引と保有銘柄は、ウォッチリストの隣の「保有」に記録します。',
    ko: "거래와 보유 종목은 관심종목 옆의 '보유'에 기록합니다.",
  },
  scripts: {
    'zh-CN': '脚本在脚本工作室的列表里改名和删除。在那里打开后，可以编辑和优化。',
    'zh-TW': '腳本在腳本工作室的清單裡改名和刪除。在那裡開啟後，可以編輯和最佳化。',
    en: 'Scripts are renamed and deleted in the list of the script studio. Open one there to edit or optimize it.',
    ja: 'スクリプトの名前の変更と削除は、スクリプトスタジオの一覧で行います。そこで開くと、編集や最適化もできます。',
    ko: '스크립트 이름 변경과 삭제는 스크립트 스튜디오의 목록에서 합니다. 거기서 열면 편집과 최적화도 할 수 있습니다.',
  },
  export: {
    'zh-CN': '点右上角你的名字，打开「管理账号」，用「账号数据」可以把交易记录、提醒和自选股一起导出为 JSON 文件。',
    'zh-TW': '點右上角你的名字，開啟「管理帳號」，用「帳號資料」可以把交易紀錄、警示和自選股一起匯出為 JSON 檔案。',
    en: 'Choose your name at the top right, then "Manage account". "Your data" exports trades, alerts and the watchlist together, as a JSON file.',
    ja: '右上の自分の名前から「アカウント管理」を開くと、「アカウントのデータ」で取引の記録、アラート、ウォッチリストをまとめてJSONファイルに書き出せます。',
    ko: "오른쪽 위의 내 이름을 누르고 '계정 관리'를 여세요. '내 데이터'에서 거래 기록, 알림, 관심종목을 JSON 파일로 함께 내보낼 수 있습니다.",
  },
  share: {
    'zh-CN': '图表不能从这里保存或发送，可以用系统自带的截图。',
    'zh-TW': '圖表不能從這裡儲存或傳送，可以用系統內建的截圖。',
    en: "Charts can't be saved or sent from here. Your device's own screenshot does it.",
    ja: 'チャートはここから保存も送信もできません。端末のスクリーンショットを使ってください。',
    ko: '차트는 여기서 저장하거나 보낼 수 없습니다. 기기의 화면 캡처를 사용하세요.',
  },
} satisfies Record<string, Texts>

/** "Next stock": only the page knows how the watchlist is sorted and filtered. */
export const NEXT_LISTED = {
  words:
    /\b(?:next|previous) (?:stock|ticker|symbol|instrument|coin|one)\b|[上下]一(?:[只支档](?!\d)|个(?:股票|标的|品种|自选))|[次前]の(?:銘柄|株)|(?:다음|이전) ?(?:종목|주식)/i,
  told: {
    'zh-CN': '按 Page Down 打开自选股里的下一只，按 Page Up 打开上一只。',
    'zh-TW': '按 Page Down 開啟自選股裡的下一檔，按 Page Up 開啟上一檔。',
    en: 'Press Page Down for the next instrument of your watchlist, and Page Up for the previous one.',
    ja: 'Page Downでウォッチリストの次の銘柄、Page Upで前の銘柄を開けます。',
    ko: 'Page Down을 누르면 관심종목의 다음 종목이, Page Up을 누르면 이전 종목이 열립니다.',
  } satisfies Texts,
}

/** What was traded is no note: "记一笔卖出，300股", "add AAPL to my holdings". */
const OF_TRADES =
  /买[入进了]|卖[出掉了]|[持加平开清]仓|持股|成交|交易|\d+股|\b(?:bought|sold|trades?|holdings?|position|shares|purchases?)\b|買った|売った|保有|約定|取引|매수|매도|보유|체결|거래|[산판] (?:주식|거)|샀|팔았/i
/** "Download my alerts", but not the bars of a chart */
const OF_ACCOUNT =
  /提醒|预警|警示|自选|(?:导出|下载|备份|把|我|全部|所有|账[号户])的?数据|\b(?:alerts|watch ?list|everything(?! on ))\b|\b(?:my|all|the|account|download|export|save) data\b(?! (?:of|from|for|on)\b)|アラート|ウォッチ|^データ|알림|관심|^데이터/i
/**
 * Words that make a text a note even when it speaks of trades. The lookaheads leave out "note" as
 * a command: "Note: sold 300 shares" only records a trade, while "My note: sold 300 shares" is a
 * note, because the colon is ruled out just where "note" opens the text. A reason counts as well,
 * so "sold 300 because it fell" belongs to the review.
 */
const OF_NOTES =
  /计[划画]|复盘|覆盘|笔记|心得|日[记記志誌]|备注|总结|理由|\b(?:notes?(?! that| it| down|(?<=^\W*note):)|plans?|journal|diary|review|lesson|rule|reason|because)\b|メモ(?![:：])|計画|振り返り|메모(?![:：])|계획|일지|복기|이유/i

/** Where the user can do what such a request asks for. */
export function placeFor(kind: 'chart.compare' | 'review' | 'script' | 'share', text: string): Texts {
  const isOfTrades = OF_TRADES.test(text)
  // Trades and account data can be exported as a file, so "export my trades" is sent there.
  // Whatever names neither is taken to mean the picture of the chart.
  if (kind === 'share') return isOfTrades || OF_ACCOUNT.test(text) ? PLACES.export : PLACES.share
  // Notes win over trades: "记一笔卖出，300股" goes to the holdings, but with 理由 added it goes to the
  // review. A text that matches neither pattern goes to the review too.
  if (kind === 'review') return isOfTrades && !OF_NOTES.test(text) ? PLACES.holdings : PLACES.review
  // The text plays no part for these two kinds. Comparison is what remains, so a kind added to the
  // union would also end up there, without an error from the compiler.
  return kind === 'script' ? PLACES.scripts : PLACES.compare
}

/**
 * The names come from the locale texts of the settings tabs, so a tab that is renamed there is
 * named alike in answers. The type holds every language to the keys of the English texts, which
 * TABS must use as well.
 */
const TAB_NAMES: Texts<typeof en> = { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko }
/** The tabs of the settings, by what a text asks to be set there. */
const TABS = {
  shortcuts: anyWord('快捷键|快速键|shortcut|shortcuts|key|keys|keyboard|ショートカット|단축키'),
  language: anyWord(
    '语言|中文|英文|日文|韩文|英语|日语|韩语|language|english|chinese|japanese|korean|言語|日本语|日本語|中国語|언어|한국어|영어',
  ),
  alerts: anyWord(
    '声音|提示音|音效|铃|静音|通知|响|弹窗|sound|sounds|beep|mute|notifications|notification|popup|popups|ポップアップ|音|팝업|소리|알림',
  ),
  drawing: anyWord('画线|绘图|drawing|drawings|描画|드로잉'),
  chart: anyWord('K线|K棒|蜡烛|阳线|阴线|candle|candles|chart|ローソク足|チャート|캔들|차트'),
} satisfies Partial<Record<keyof typeof en, RegExp>>

/** " › Alerts", behind "Settings". Empty when the text names nothing that tells. */
export function settingsTabIn({ question, reading }: Pick<Answering, 'question' | 'reading'>): string {
  // A question can name more than one tab, as "mute the chart" does with alerts and chart. Only
  // the first key that keysIn returns is told.
  const [tab] = keysIn(question, TABS)
  // The name is in the language of the reading, even if the question has its words in another one.
  return tab ? ` › ${TAB_NAMES[reading.language][tab]}` : ''
}
