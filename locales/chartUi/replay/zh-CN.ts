export default {
  shell: {
    timeframeNoHistory: '该周期在当前回放位置没有 K 线，已回到原周期',
    timeframeTrainingUnfinished: '训练开始后该周期还没有走完一根 K 线，已回到原周期',
  },
}
