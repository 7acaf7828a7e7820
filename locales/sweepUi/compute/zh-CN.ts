/**
 * Simplified Chinese compute task errors; the worker pool is called 线程池.
 */
export default {
  unknownTaskType: '未注册的任务类型：{type}',
  timeout: '任务超时（{ms}ms）',
  analysisPoolUnavailable: '分析线程池不可用。',
}
