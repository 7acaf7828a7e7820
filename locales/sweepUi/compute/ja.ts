/**
 * Japanese compute task errors; {type} and {ms} sit among full-width punctuation.
 */
export default {
  unknownTaskType: '未登録のタスク種別：{type}',
  timeout: 'タスクがタイムアウトしました（{ms}ms）',
  analysisPoolUnavailable: '分析ワーカーを利用できません。',
}
