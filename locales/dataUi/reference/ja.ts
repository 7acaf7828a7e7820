/**
 * Holds the Japanese sector source names and failure texts; headings lack the closing 。 that full
 * sentences carry.
 */
export default {
  sourceIndustry: '業種セクター',
  sourceConcept: 'テーマ',
  memberSource: 'セクター構成銘柄',
  flowSource: 'セクター資金フロー',
  busy: 'サービスが混み合っています',
  unavailable: 'データを利用できません',
  connectionFailed: '接続できませんでした',
  checkNetwork: 'ネットワークを確認して再試行してください。',
  permissionDenied: 'アクセス権がありません',
  noPermission: 'このアカウントではこのデータを表示できません。',
}
