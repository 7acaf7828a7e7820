export default {
  shell: {
    timeframeNoHistory: '該週期在目前回放位置沒有 K 棒，已回到原週期',
    timeframeTrainingUnfinished: '訓練開始後該週期還沒有走完一根 K 棒，已回到原週期',
  },
}
