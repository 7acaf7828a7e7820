// What is known of each kind of request, whatever its words are.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { ASKS_CROSS } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { NOT_OF_SCRIPT_LIST } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { LANGUAGES, type Language } from '#local-services/operations/api/languages.ts'

interface RequestKind {
  /** On the button that offers it to somebody who may have meant it, in the order of `LANGUAGES`. */
  button?: string
  /**
   * What an instrument in the text means: the chart that shows it, or an instrument of any chart or none. Without it, the
   * request needs no chart.
   */
  about?: 'whatIsShown' | 'instrument' | 'chart'
  /** Each of several charts that are named gets it. Else it holds for all charts, or for the first of them. */
  onEachChart?: true
  /** Texts of this kind that ask to be told something. */
  isAnswered?: RegExp
}

const ofShown = (button: string): RequestKind => ({ button, about: 'whatIsShown' })
const ofInstrument = (button: string): RequestKind => ({ button, about: 'instrument', onEachChart: true })
const ofChart = (button: string): RequestKind => ({ ...ofShown(button), onEachChart: true })

export const REQUEST_KINDS: Partial<Record<ClauseKind, RequestKind>> = {
  'indicator.add': ofShown('添加指标|新增指標|Add an indicator|インジケーターを追加|지표 추가'),
  'indicator.remove': ofShown('移除指标|移除指標|Remove an indicator|インジケーターを削除|지표 삭제'),
  'indicator.change': ofShown('修改指标|修改指標|Change an indicator|インジケーターを変更|지표 변경'),
  'indicator.hide': ofShown(
    '显示或隐藏指标|顯示或隱藏指標|Show or hide an indicator|インジケーターの表示切り替え|지표 표시/숨김',
  ),
  'chart.open': {
    ...ofInstrument('打开图表|開啟圖表|Open a chart|チャートを開く|차트 열기'),
    isAnswered: /\bopen interest\b/i,
  },
  'chart.timeframe': ofInstrument('切换周期|切換週期|Change the timeframe|時間足を変更|주기 변경'),
  'chart.type': {
    button: '切换图表类型|切換圖表類型|Change the chart type|チャートの種類を変更|차트 유형 변경',
    about: 'instrument',
  },
  'chart.view': { button: '调整显示|調整顯示|Change the view|表示を変更|보기 변경', about: 'chart' },
  'chart.layout': { button: '调整布局|調整版面|Change the layout|レイアウトを変更|레이아웃 변경' },
  'draw.add': {
    ...ofChart('画到图上|畫到圖上|Draw on the chart|チャートに描く|차트에 그리기'),
    isAnswered: RegExp(String.raw`${ASKS_CROSS.source}|^\s*\d{6}的[^画标標]*$`, ASKS_CROSS.flags),
  },
  'draw.change': ofChart('修改绘图|修改繪圖|Change a drawing|描画を変更|드로잉 변경'),
  'draw.remove': ofChart('删除绘图|刪除繪圖|Delete drawings|描画を削除|드로잉 삭제'),
  'draw.hide': ofChart('显示或隐藏绘图|顯示或隱藏繪圖|Show or hide drawings|描画の表示切り替え|드로잉 표시/숨김'),
  'analysis.show': ofShown('打开分析|開啟分析|Show an analysis|分析を表示|분석 표시'),
  'alert.add': {
    ...ofInstrument('设置预警|設定警示|Set an alert|アラートを設定|알림 설정'),
    // An hour, and no price.
    isAnswered: /\bwake me(?: up)? at \d{1,2}(?: ?[ap]m)?\W*$/i,
  },
  'alert.change': ofInstrument('修改预警|修改警示|Change an alert|アラートを変更|알림 변경'),
  'alert.remove': ofInstrument('删除预警|刪除警示|Delete alerts|アラートを削除|알림 삭제'),
  'alert.pause': ofInstrument(
    '暂停或恢复预警|暫停或恢復警示|Pause or resume alerts|アラートを一時停止・再開|알림 일시 중지/재개',
  ),
  'watch.add': ofInstrument('加入自选|加入自選|Add to the watchlist|ウォッチリストに追加|관심종목에 추가'),
  'watch.remove': ofInstrument('移出自选|移出自選|Remove from the watchlist|ウォッチリストから削除|관심종목에서 삭제'),
  'watch.arrange': { about: 'instrument' },
  replay: ofShown('控制回放|控制回放|Control the replay|リプレイを操作|리플레이 조작'),
  settings: { button: '修改设置|修改設定|Change the settings|設定を変更|설정 변경' },
  panel: {
    button: '打开面板|開啟面板|Open a panel|パネルを開く|패널 열기',
    // "Order book" and "油价新闻" are answered, and "open the order book" opens it.
    isAnswered:
      /^(?!.*(?:打开|开启|[看去进回]|显示|[调叫拉弹]出|面板|窗口|视窗|页|列表|清单|[关收][掉闭上起]|\b(?:open|show|go|take|pull|bring|panel|tab|page|list|window|see|screen|view|hide|close (?:the|my))\b|开|開|閉じ|いらない|닫|필요 ?없|見せ|出して|表示|流して|一覧|ページ|栏|欄|画面|열|보여|띄|패널|창|목록|화면|페이지))/is,
  },
  undo: { button: '撤销改动|復原變更|Undo the change|変更を元に戻す|변경 취소' },
  'chart.compare': {
    about: 'instrument',
    // Figures are told for "Compare it with AAPL", but neither for "Put AAPL on the same chart" nor for "取消对比".
    isAnswered:
      /^(?!.*(?:[叠加放]|取消|去掉|移[除出]|清[空除]|删|关[了掉闭]|拿掉|撤|\b(?:overlay|add|put|plot|draw|lay|on (?:the|this|top)|remove|stop|clear|delete|drop|hide|off|get rid)\b|重ね|追加|やめ|消し|外[しす]|削除|겹쳐|추가|꺼|지워|제거|빼))/is,
  },
  script: { isAnswered: NOT_OF_SCRIPT_LIST },
  backtest: { isAnswered: NOT_OF_SCRIPT_LIST },
}

/** What such a request does to things that are there. */
export function takenAwayBy(kind: ClauseKind): 'remove' | 'hide' | 'pause' | undefined {
  return (['remove', 'hide', 'pause'] as const).find((way) => kind.endsWith(way))
}

/** Undefined for a kind that can't be offered. */
export function offerOf(kind: ClauseKind, text: string, language: Language): string | undefined {
  const start = startsOf(REQUEST_KINDS[kind])[LANGUAGES.indexOf(language)]
  return start && start + text
}

/** The request behind the button that was pressed, if an answer of this conversation has offered it. */
export function pressedOfferIn(answering: Answering): { kind: ClauseKind; text: string } | undefined {
  const { reading } = answering
  const { origin, question } = reading.request
  const isOffered = reading.earlierTurns().some(({ followUps }) => followUps?.includes(question))
  if (origin !== 'follow_up' || !isOffered) return undefined
  for (const [kind, row] of Object.entries(REQUEST_KINDS)) {
    const start = startsOf(row).find((name) => question.startsWith(name))
    if (start) return { kind: kind as ClauseKind, text: answering.read(question.slice(start.length)) }
  }
  return undefined
}

/** What the buttons begin with in each language. */
function startsOf({ button }: RequestKind = {}): string[] {
  return button?.split('|').map((name, place) => name + (/en|ko/.test(LANGUAGES[place]!) ? ': ' : '：')) ?? []
}
