/**
 * Explains in Japanese why market data is absent, separating timeframe limits from instruments
 * that no provider covers.
 */
export default {
  noTimeframeData: 'この銘柄には{timeframe}のデータがありません。別の時間足を選んでください。',
  primaryCovered: 'この市場には対応していますが、この銘柄のデータはまだありません',
  timeframeUnsupported: 'この銘柄ではこの時間足を使えません。別の時間足を選んでください。',
  noData: '相場データがありません',
  primaryOpened: 'この市場は利用できますが、銘柄が見つかりませんでした。コードを確認してください。',
  unsupportedLink: 'この銘柄を提供するデータ提供元はありません',
}
