/**
 * Japanese replay texts; the shell messages give two reasons for returning to the earlier
 * timeframe, no data at this moment or no bar completed since training began.
 */
export default {
  shell: {
    timeframeNoHistory: 'この時点のデータがないため、元の時間足に戻しました',
    timeframeTrainingUnfinished: 'トレーニング開始後に確定した足がないため、元の時間足に戻しました',
  },
  title: 'リプレイ',
  recrop: '開始位置を選び直す',
  stepBack: '1本戻る',
  stepForward: '1本進む',
  play: '再生',
  pause: '一時停止',
  speed: '再生速度',
  jumpToDate: '日付へ移動',
  exit: 'リプレイを終了',
  lastBar: '最後の足です',
  coverTitle: 'リプレイ中は非表示',
  coverHint: 'このチャートには、リプレイの先の値動きが表示されるためです。',
  buttonTooltip: '過去の値動きを1本ずつ再生',
}
