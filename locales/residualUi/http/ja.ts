/**
 * Words failed requests in Japanese; {status} sits inside full-width brackets and must keep its
 * name.
 */
export default {
  timeout: 'リクエストがタイムアウトしました。しばらくしてから再試行してください。',
  network: '接続できませんでした。ネットワークを確認して再試行してください。',
  invalidResponse: 'サーバーの応答を読み取れませんでした',
  failedStatus: 'リクエストに失敗しました（{status}）',
  failed: 'リクエストに失敗しました',
  failedRetry: 'リクエストに失敗しました。しばらくしてから再試行してください。',
}
