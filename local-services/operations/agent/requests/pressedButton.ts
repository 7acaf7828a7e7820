// The buttons of earlier answers, which say what is done.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'

/**
 * What the buttons in conversations of older versions begin with, in each language, and the verb that the rest may lack:
 * "Add an indicator: MACD".
 */
const STARTS: readonly (readonly [verb: string, starts: string])[] = [
  ['add', '添加指标|新增指標|Add an indicator|インジケーターを追加|지표 추가'],
  ['remove', '移除指标|移除指標|Remove an indicator|インジケーターを削除|지표 삭제'],
  ['set', '修改指标|修改指標|Change an indicator|インジケーターを変更|지표 변경'],
  ['hide', '显示或隐藏指标|顯示或隱藏指標|Show or hide an indicator|インジケーターの表示切り替え|지표 표시/숨김'],
  ['open', '打开图表|開啟圖表|Open a chart|チャートを開く|차트 열기'],
  ['', '切换周期|切換週期|Change the timeframe|時間足を変更|주기 변경'],
  ['', '切换图表类型|切換圖表類型|Change the chart type|チャートの種類を変更|차트 유형 변경'],
  ['show', '调整显示|調整顯示|Change the view|表示を変更|보기 변경'],
  ['', '调整布局|調整版面|Change the layout|レイアウトを変更|레이아웃 변경'],
  ['draw', '画到图上|畫到圖上|Draw on the chart|チャートに描く|차트에 그리기'],
  ['set', '修改绘图|修改繪圖|Change a drawing|描画を変更|드로잉 변경'],
  ['delete', '删除绘图|刪除繪圖|Delete drawings|描画を削除|드로잉 삭제'],
  ['hide', '显示或隐藏绘图|顯示或隱藏繪圖|Show or hide drawings|描画の表示切り替え|드로잉 표시/숨김'],
  ['show', '打开分析|開啟分析|Show an analysis|分析を表示|분석 표시'],
  ['alert me', '设置预警|設定警示|Set an alert|アラートを設定|알림 설정'],
  ['change', '修改预警|修改警示|Change an alert|アラートを変更|알림 변경'],
  ['delete', '删除预警|刪除警示|Delete alerts|アラートを削除|알림 삭제'],
  ['pause', '暂停或恢复预警|暫停或恢復警示|Pause or resume alerts|アラートを一時停止・再開|알림 일시 중지/재개'],
  ['watch', '加入自选|加入自選|Add to the watchlist|ウォッチリストに追加|관심종목에 추가'],
  ['unwatch', '移出自选|移出自選|Remove from the watchlist|ウォッチリストから削除|관심종목에서 삭제'],
  ['', '控制回放|控制回放|Control the replay|リプレイを操作|리플레이 조작'],
  ['', '修改设置|修改設定|Change the settings|設定を変更|설정 변경'],
  ['open', '打开面板|開啟面板|Open a panel|パネルを開く|패널 열기'],
  ['', '撤销改动|復原變更|Undo the change|変更を元に戻す|변경 취소'],
]

export interface PressedButton {
  /** What it says, each way of saying it in turn. */
  texts: readonly string[]
  /** It can't be a question. */
  isRequest: boolean
}

/** Undefined when the question is no button of an earlier answer. */
export function pressedButtonIn({ reading }: Answering): PressedButton | undefined {
  const { origin, question } = reading.request
  const isOffered = reading.earlierTurns().some(({ followUps }) => followUps?.includes(question))
  if (origin !== 'follow_up' || !isOffered) return undefined
  for (const [verb, starts] of STARTS) {
    const start = starts.split('|').find((one) => question.startsWith(one) && /^[:：]/.test(question.slice(one.length)))
    if (!start) continue
    const rest = question.slice(start.length + 1).trim()
    return { texts: [rest, `${verb} ${rest}`], isRequest: true }
  }
  return { texts: [question], isRequest: false }
}
