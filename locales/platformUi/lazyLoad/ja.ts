/**
 * Words load failures in Japanese, with を directly after {label}.
 */
export default {
  networkRetry: '{label}を読み込めませんでした。ネットワークを確認して再試行してください。',
  reload: '再読み込み',
  chart: 'チャート',
}
