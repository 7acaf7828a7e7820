/**
 * Japanese texts asking consent to send data to a language model; `body` lists what is sent.
 */
export default {
  title: '質問をエージェントが送信してもよいですか',
  body: '回答は別のマシンの言語モデルが書きます。質問と対象のチャート、回答のために読み取ったデータが送られます。',
  version: 'バージョン{version}',
  document: {
    AI_DATA_PROCESSING: '言語モデルによるデータ処理',
  },
  later: '今はしない',
  accept: '同意する',
  failed: '同意を保存できませんでした。しばらくしてから再試行してください。',
}
