export default {
  shell: {
    timeframeNoHistory: 'この時点のデータがないため、元の時間足に戻しました',
    timeframeTrainingUnfinished: 'トレーニング開始後に確定した足がないため、元の時間足に戻しました',
  },
}
