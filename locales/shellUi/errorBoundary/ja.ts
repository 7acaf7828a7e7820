/**
 * Japanese texts for a failed view and its copied report. Full-width colons bring their own
 * spacing, so {message} and {name} follow without a space.
 */
export default {
  iconTitle: 'エラー',
  title: '画面を表示できませんでした',
  description:
    '再試行してください。繰り返し発生する場合は、ページを再読み込みするか、詳細をコピーして報告してください。',
  copyError: '詳細をコピー',
  copied: 'コピーしました',
  showStack: '詳細を表示',
  hideStack: '詳細を隠す',
  unknownError: '不明なエラー',
  stackWithComponentStack: 'コンポーネントスタック：{stack}',
  copyMessage: 'メッセージ：{message}',
  copyName: '種類：{name}',
  copyCallStack: 'コールスタック：',
  copyComponentStack: 'コンポーネントスタック：',
  copyNone: 'なし',
}
