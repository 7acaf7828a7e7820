export default {
  trainingPaused: '训练进行中，Agent 已暂停。',
  oneClickUnavailable: '回放期间不能一键分析。',
}
