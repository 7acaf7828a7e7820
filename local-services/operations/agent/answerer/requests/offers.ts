// Buttons for requests that nobody is sure to have understood. Each says what it would do, and with which of the user's words.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { LANGUAGES, type Language, type Texts } from '#local-services/operations/api/languages.ts'

/**
 * Ties each kind of request to a button label in every language, and the table is read in both
 * directions. offerOf puts the label before the user's words to make a button, and pressedOfferIn
 * later recognises that label at the start of a pressed button's text and gets the kind and the
 * words back. The label is thus the only carrier of the kind: after a label is reworded, buttons
 * already shown with the old one are no longer recognised. No two kinds may share a label within
 * or across languages, since the first match wins.
 */
const OFFERS: Partial<Record<ClauseKind, Texts>> = {
  'indicator.add': {
    'zh-CN': '添加指标',
    'zh-TW': '新增指標',
    en: 'Add an indicator',
    ja: 'インジケーターを追加',
    ko: '지표 추가',
  },
  'indicator.remove': {
    'zh-CN': '移除指标',
    'zh-TW': '移除指標',
    en: 'Remove an indicator',
    ja: 'インジケーターを削除',
    ko: '지표 삭제',
  },
  'indicator.change': {
    'zh-CN': '修改指标',
    'zh-TW': '修改指標',
    en: 'Change an indicator',
    ja: 'インジケーターを変更',
    ko: '지표 변경',
  },
  'indicator.hide': {
    'zh-CN': '显示或隐藏指标',
    'zh-TW': '顯示或隱藏指標',
    en: 'Show or hide an indicator',
    ja: 'インジケーターの表示切り替え',
    ko: '지표 표시/숨김',
  },
  'chart.open': { 'zh-CN': '打开图表', 'zh-TW': '開啟圖表', en: 'Open a chart', ja: 'チャートを開く', ko: '차트 열기' },
  'chart.timeframe': {
    'zh-CN': '切换周期',
    'zh-TW': '切換週期',
    en: 'Change the timeframe',
    ja: '時間足を変更',
    ko: '주기 변경',
  },
  'chart.type': {
    'zh-CN': '切换图表类型',
    'zh-TW': '切換圖表類型',
    en: 'Change the chart type',
    ja: 'チャートの種類を変更',
    ko: '차트 유형 변경',
  },
  'chart.view': { 'zh-CN': '调整显示', 'zh-TW': '調整顯示', en: 'Change the view', ja: '表示を変更', ko: '보기 변경' },
  'chart.layout': {
    'zh-CN': '调整布局',
    'zh-TW': '調整版面',
    en: 'Change the layout',
    ja: 'レイアウトを変更',
    ko: '레이아웃 변경',
  },
  'draw.add': {
    'zh-CN': '画到图上',
    'zh-TW': '畫到圖上',
    en: 'Draw on the chart',
    ja: 'チャートに描く',
    ko: '차트에 그리기',
  },
  'draw.change': {
    'zh-CN': '修改绘图',
    'zh-TW': '修改繪圖',
    en: 'Change a drawing',
    ja: '描画を変更',
    ko: '드로잉 변경',
  },
  'draw.remove': {
    'zh-CN': '删除绘图',
    'zh-TW': '刪除繪圖',
    en: 'Delete drawings',
    ja: '描画を削除',
    ko: '드로잉 삭제',
  },
  'draw.hide': {
    'zh-CN': '显示或隐藏绘图',
    'zh-TW': '顯示或隱藏繪圖',
    en: 'Show or hide drawings',
    ja: '描画の表示切り替え',
    ko: '드로잉 표시/숨김',
  },
  'analysis.show': {
    'zh-CN': '打开分析',
    'zh-TW': '開啟分析',
    en: 'Show an analysis',
    ja: '分析を表示',
    ko: '분석 표시',
  },
  'alert.add': { 'zh-CN': '设置预警', 'zh-TW': '設定警示', en: 'Set an alert', ja: 'アラートを設定', ko: '알림 설정' },
  'alert.change': {
    'zh-CN': '修改预警',
    'zh-TW': '修改警示',
    en: 'Change an alert',
    ja: 'アラートを変更',
    ko: '알림 변경',
  },
  'alert.remove': {
    'zh-CN': '删除预警',
    'zh-TW': '刪除警示',
    en: 'Delete alerts',
    ja: 'アラートを削除',
    ko: '알림 삭제',
  },
  'alert.pause': {
    'zh-CN': '暂停或恢复预警',
    'zh-TW': '暫停或恢復警示',
    en: 'Pause or resume alerts',
    ja: 'アラートを一時停止・再開',
    ko: '알림 일시 중지/재개',
  },
  'watch.add': {
    'zh-CN': '加入自选',
    'zh-TW': '加入自選',
    en: 'Add to the watchlist',
    ja: 'ウォッチリストに追加',
    ko: '관심종목에 추가',
  },
  'watch.remove': {
    'zh-CN': '移出自选',
    'zh-TW': '移出自選',
    en: 'Remove from the watchlist',
    ja: 'ウォッチリストから削除',
    ko: '관심종목에서 삭제',
  },
  replay: {
    'zh-CN': '控制回放',
    'zh-TW': '控制回放',
    en: 'Control the replay',
    ja: 'リプレイを操作',
    ko: '리플레이 조작',
  },
  settings: { 'zh-CN': '修改设置', 'zh-TW': '修改設定', en: 'Change the settings', ja: '設定を変更', ko: '설정 변경' },
  panel: { 'zh-CN': '打开面板', 'zh-TW': '開啟面板', en: 'Open a panel', ja: 'パネルを開く', ko: '패널 열기' },
  undo: { 'zh-CN': '撤销改动', 'zh-TW': '復原變更', en: 'Undo the change', ja: '変更を元に戻す', ko: '변경 취소' },
}

/** Undefined for a kind that can't be offered. */
export function offerOf(kind: ClauseKind, text: string, language: Language): string | undefined {
  // The table is partial, so a kind without an entry gives undefined here instead of failing.
  const name = OFFERS[kind]?.[language]
  // For 'watch.add', "AAPL" and 'en' this gives "Add to the watchlist: AAPL".
  return name && startOf(name, language) + text
}

/** The request behind the button that was pressed, if an answer of this conversation has offered it. */
export function pressedOfferIn({ reading }: Answering): { kind: ClauseKind; text: string } | undefined {
  const { origin, question } = reading.request
  // Both conditions count: a question typed with the same wording has another origin, and a
  // follow-up must also be found among those of an earlier turn. Turns without followUps match
  // nothing.
  if (origin !== 'follow_up' || !reading.earlierTurns().some(({ followUps }) => followUps?.includes(question))) {
    return undefined
  }
  for (const [kind, names] of Object.entries(OFFERS)) {
    // The language of the button isn't passed along, so each one is tried. The separator is
    // compared too, which keeps a label from matching a longer one that merely begins alike.
    const start = LANGUAGES.map((language) => startOf(names[language], language)).find((name) =>
      question.startsWith(name),
    )
    // "Set an alert: BTC above 70000" loses its first 14 characters, separator included, and
    // leaves "BTC above 70000" with the kind 'alert.add'.
    if (start) return { kind: kind as ClauseKind, text: question.slice(start.length) }
  }
  // Reached by follow-ups that begin with none of these labels.
  return undefined
}

/**
 * Writing and recognising share this, so that the separator can't differ between them.
 */
function startOf(name: string, language: Language): string {
  // The full-width colon takes no space behind it.
  return name + (language === 'en' || language === 'ko' ? ': ' : '：')
}
