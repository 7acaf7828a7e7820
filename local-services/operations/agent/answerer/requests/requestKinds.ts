// What is known of each kind of request, whatever its words are.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { ASKS_CROSS } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { LANGUAGES, type Language, type Texts } from '#local-services/operations/api/languages.ts'

interface RequestKind {
  /** On the button that offers it to somebody who may have meant it. */
  button?: Texts
  /**
   * What an instrument in the text means: the chart that shows it, or an instrument of any chart or none. Without it, the
   * request needs no chart.
   */
  about?: 'whatIsShown' | 'instrument' | 'chart'
  /** Each of several charts that are named gets it. Else it holds for all charts, or for the first of them. */
  onEachChart?: true
  takesAway?: 'remove' | 'hide' | 'pause'
  /** Texts of this kind that ask to be told something. */
  isAnswered?: RegExp
}

export const REQUEST_KINDS: Partial<Record<ClauseKind, RequestKind>> = {
  'indicator.add': {
    button: {
      'zh-CN': '添加指标',
      'zh-TW': '新增指標',
      en: 'Add an indicator',
      ja: 'インジケーターを追加',
      ko: '지표 추가',
    },
    about: 'whatIsShown',
  },
  'indicator.remove': {
    button: {
      'zh-CN': '移除指标',
      'zh-TW': '移除指標',
      en: 'Remove an indicator',
      ja: 'インジケーターを削除',
      ko: '지표 삭제',
    },
    about: 'whatIsShown',
    takesAway: 'remove',
  },
  'indicator.change': {
    button: {
      'zh-CN': '修改指标',
      'zh-TW': '修改指標',
      en: 'Change an indicator',
      ja: 'インジケーターを変更',
      ko: '지표 변경',
    },
    about: 'whatIsShown',
  },
  'indicator.hide': {
    button: {
      'zh-CN': '显示或隐藏指标',
      'zh-TW': '顯示或隱藏指標',
      en: 'Show or hide an indicator',
      ja: 'インジケーターの表示切り替え',
      ko: '지표 표시/숨김',
    },
    about: 'whatIsShown',
    takesAway: 'hide',
  },
  'chart.open': {
    button: { 'zh-CN': '打开图表', 'zh-TW': '開啟圖表', en: 'Open a chart', ja: 'チャートを開く', ko: '차트 열기' },
    about: 'instrument',
    onEachChart: true,
  },
  'chart.timeframe': {
    button: {
      'zh-CN': '切换周期',
      'zh-TW': '切換週期',
      en: 'Change the timeframe',
      ja: '時間足を変更',
      ko: '주기 변경',
    },
    about: 'instrument',
    onEachChart: true,
  },
  'chart.type': {
    button: {
      'zh-CN': '切换图表类型',
      'zh-TW': '切換圖表類型',
      en: 'Change the chart type',
      ja: 'チャートの種類を変更',
      ko: '차트 유형 변경',
    },
    about: 'instrument',
  },
  'chart.view': {
    button: { 'zh-CN': '调整显示', 'zh-TW': '調整顯示', en: 'Change the view', ja: '表示を変更', ko: '보기 변경' },
    about: 'chart',
  },
  'chart.layout': {
    button: {
      'zh-CN': '调整布局',
      'zh-TW': '調整版面',
      en: 'Change the layout',
      ja: 'レイアウトを変更',
      ko: '레이아웃 변경',
    },
  },
  'draw.add': {
    button: {
      'zh-CN': '画到图上',
      'zh-TW': '畫到圖上',
      en: 'Draw on the chart',
      ja: 'チャートに描く',
      ko: '차트에 그리기',
    },
    about: 'whatIsShown',
    onEachChart: true,
    isAnswered: RegExp(String.raw`${ASKS_CROSS.source}|^\s*\d{6}的[^画标標]*$`, ASKS_CROSS.flags),
  },
  'draw.change': {
    button: {
      'zh-CN': '修改绘图',
      'zh-TW': '修改繪圖',
      en: 'Change a drawing',
      ja: '描画を変更',
      ko: '드로잉 변경',
    },
    about: 'whatIsShown',
    onEachChart: true,
  },
  'draw.remove': {
    button: {
      'zh-CN': '删除绘图',
      'zh-TW': '刪除繪圖',
      en: 'Delete drawings',
      ja: '描画を削除',
      ko: '드로잉 삭제',
    },
    about: 'whatIsShown',
    onEachChart: true,
    takesAway: 'remove',
  },
  'draw.hide': {
    button: {
      'zh-CN': '显示或隐藏绘图',
      'zh-TW': '顯示或隱藏繪圖',
      en: 'Show or hide drawings',
      ja: '描画の表示切り替え',
      ko: '드로잉 표시/숨김',
    },
    about: 'whatIsShown',
    onEachChart: true,
    takesAway: 'hide',
  },
  'analysis.show': {
    button: {
      'zh-CN': '打开分析',
      'zh-TW': '開啟分析',
      en: 'Show an analysis',
      ja: '分析を表示',
      ko: '분석 표시',
    },
    about: 'whatIsShown',
  },
  'alert.add': {
    button: { 'zh-CN': '设置预警', 'zh-TW': '設定警示', en: 'Set an alert', ja: 'アラートを設定', ko: '알림 설정' },
    about: 'instrument',
    onEachChart: true,
    // An hour, and no price.
    isAnswered: /\bwake me up at \d{1,2}(?: ?[ap]m)?\W*$/i,
  },
  'alert.change': {
    button: {
      'zh-CN': '修改预警',
      'zh-TW': '修改警示',
      en: 'Change an alert',
      ja: 'アラートを変更',
      ko: '알림 변경',
    },
    about: 'instrument',
    onEachChart: true,
  },
  'alert.remove': {
    button: {
      'zh-CN': '删除预警',
      'zh-TW': '刪除警示',
      en: 'Delete alerts',
      ja: 'アラートを削除',
      ko: '알림 삭제',
    },
    about: 'instrument',
    onEachChart: true,
    takesAway: 'remove',
  },
  'alert.pause': {
    button: {
      'zh-CN': '暂停或恢复预警',
      'zh-TW': '暫停或恢復警示',
      en: 'Pause or resume alerts',
      ja: 'アラートを一時停止・再開',
      ko: '알림 일시 중지/재개',
    },
    about: 'instrument',
    onEachChart: true,
    takesAway: 'pause',
  },
  'watch.add': {
    button: {
      'zh-CN': '加入自选',
      'zh-TW': '加入自選',
      en: 'Add to the watchlist',
      ja: 'ウォッチリストに追加',
      ko: '관심종목에 추가',
    },
    about: 'instrument',
    onEachChart: true,
  },
  'watch.remove': {
    button: {
      'zh-CN': '移出自选',
      'zh-TW': '移出自選',
      en: 'Remove from the watchlist',
      ja: 'ウォッチリストから削除',
      ko: '관심종목에서 삭제',
    },
    about: 'instrument',
    onEachChart: true,
    takesAway: 'remove',
  },
  replay: {
    button: {
      'zh-CN': '控制回放',
      'zh-TW': '控制回放',
      en: 'Control the replay',
      ja: 'リプレイを操作',
      ko: '리플레이 조작',
    },
    about: 'whatIsShown',
  },
  settings: {
    button: { 'zh-CN': '修改设置', 'zh-TW': '修改設定', en: 'Change the settings', ja: '設定を変更', ko: '설정 변경' },
  },
  panel: {
    button: { 'zh-CN': '打开面板', 'zh-TW': '開啟面板', en: 'Open a panel', ja: 'パネルを開く', ko: '패널 열기' },
    // "Order book" and "油价新闻" are answered, and "open the order book" opens it.
    isAnswered:
      /^(?!.*(?:打[开開]|[开開]启|[看去进進回]|显示|[调調叫拉弹]出|面板|窗口|[视視]窗|页|列表|清单|\b(?:open|show|go|take|pull|bring|panel|tab|page|list|window|see|screen|view)\b|开|開|見せ|出して|表示|流して|一覧|ページ|栏|欄|画面|열|보여|띄|패널|창|목록|화면|페이지))/is,
  },
  undo: {
    button: { 'zh-CN': '撤销改动', 'zh-TW': '復原變更', en: 'Undo the change', ja: '変更を元に戻す', ko: '변경 취소' },
  },
  'chart.compare': {
    about: 'instrument',
    // Figures are told for "Compare it with AAPL", but neither for "Put AAPL on the same chart" nor for "取消对比".
    isAnswered:
      /^(?!.*(?:[叠加放]|取消|去掉|移[除出]|清[空除]|删|关[了掉闭閉]|拿掉|撤|\b(?:overlay|add|put|plot|draw|lay|on (?:the|this|top)|remove|stop|clear|delete|drop|hide|off|get rid)\b|重ね|追加|やめ|消し|外[しす]|削除|겹쳐|추가|꺼|지워|제거|빼))/is,
  },
  review: {},
  share: {},
}

/** Undefined for a kind that can't be offered. */
export function offerOf(kind: ClauseKind, text: string, language: Language): string | undefined {
  const name = REQUEST_KINDS[kind]?.button?.[language]
  return name && startOf(name, language) + text
}

/** The request behind the button that was pressed, if an answer of this conversation has offered it. */
export function pressedOfferIn(answering: Answering): { kind: ClauseKind; text: string } | undefined {
  const { reading } = answering
  const { origin, question } = reading.request
  if (origin !== 'follow_up' || !reading.earlierTurns().some(({ followUps }) => followUps?.includes(question))) {
    return undefined
  }
  for (const [kind, { button }] of Object.entries(REQUEST_KINDS)) {
    const starts = button ? LANGUAGES.map((language) => startOf(button[language], language)) : []
    const start = starts.find((name) => question.startsWith(name))
    if (start) return { kind: kind as ClauseKind, text: answering.read(question.slice(start.length)) }
  }
  return undefined
}

function startOf(name: string, language: Language): string {
  return name + (language === 'en' || language === 'ko' ? ': ' : '：')
}
