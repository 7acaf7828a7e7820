/**
 * Gives Japanese replies for unavailable script features, mostly with a substitute.
 * securityTimeframe states the accepted range: minutes from 1 to 1440, or D, W or M, so 1441 falls
 * outside it.
 */
export default {
  quandl: '外部データセットは使えません。チャートの相場データを使ってください。',
  dividends: '配当データはありません。修正株価を使ってください。',
  splits: '株式分割のデータはありません。修正株価を使ってください。',
  earnings: '決算発表のデータはありません。request.financialを使ってください。',
  economic: 'スクリプトでは経済指標を使えません。',
  seed: '独自のデータソースは使えません。値はinputで渡してください。',
  currencyRate: '為替換算は使えません。request.securityで通貨ペアを取得してください。',
  nonStandardBar: 'スクリプトで取得できるのは通常の足だけです。チャート側で種類を切り替えてください。',
  importNotFound: 'このライブラリが見つかりません。パスを確認するか、関数をスクリプトにコピーしてください。',
  securityTimeframe: 'この時間足は使えません。1〜1440の分数か、D、W、Mを指定してください。',
}
