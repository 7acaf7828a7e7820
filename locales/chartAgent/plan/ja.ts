/**
 * Japanese texts for a plan of several steps. Canceling keeps the earlier steps, failure takes
 * them back; {reason} follows the full stop without a space.
 */
export default {
  aria: '{count}ステップの計画',
  summary: '{count}ステップ',
  runAll: 'すべて実行（{count}件）',
  undoAllTitle: '最後のステップから順に、すべて元に戻します',
  stepFailed: '失敗',
  stepAborted: '未実行',
  stepUnsupported: 'このページではこのステップを実行できません。再読み込みしてから、もう一度質問してください。',
  stepIrreversible: 'この変更は元に戻せません',
  cancelledMidway: 'ステップ{step}はキャンセルされました。それより前のステップは完了しています。',
  rolledBack: 'ステップ{step}が失敗したため、それより前のステップを元に戻しました。{reason}',
  rollbackIncomplete: 'ステップ{step}が失敗しました。それより前のステップの一部は元に戻せませんでした。{reason}',
  failed: 'ステップを実行できませんでした',
}
