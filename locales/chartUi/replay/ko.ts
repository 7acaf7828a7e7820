export default {
  shell: {
    timeframeNoHistory: '이 시점의 봉이 없어 이전 주기로 돌아갔습니다',
    timeframeTrainingUnfinished: '트레이닝 시작 후 완성된 봉이 없어 이전 주기로 돌아갔습니다',
  },
}
