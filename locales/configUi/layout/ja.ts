/**
 * Words the chart layout menu and chart pop-out in Japanese. {limit} sits directly before the
 * counter 個, so it has to be filled with a number.
 */
export default {
  single: '1画面',
  canvasSplit: 'チャートのレイアウト',
  canvasSplitCurrent: 'チャートのレイアウト：{label}',
  popoutTooltip: '別ウィンドウ',
  popoutTooltipDetail: '表示中のチャートを別ウィンドウで開く',
  popoutInReplay: 'リプレイ・トレーニング中は利用できません',
  popoutLimit: 'チャートウィンドウは{limit}個まで開けます。先に1つ閉じてください。',
  popoutFailed: 'チャートウィンドウを開けませんでした。再試行してください。',
}
