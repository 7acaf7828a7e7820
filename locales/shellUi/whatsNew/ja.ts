/**
 * Japanese texts for the release notes. {date} comes before the word for release, so the date
 * leads the phrase. The captions left, mid and right belong to clearChart, which has no body.
 * Under updates, groups and items are separate maps: an item's key doesn't tell which heading it
 * belongs to.
 */
export default {
  title: '新機能',
  description: '各リリースの内容です。最新のものが最後に表示されます。',
  released: '{date}リリース',
  latest: '最新',
  read: '既読',
  unread: '未読',
  done: '閉じる',
  playVideo: '動画を再生',
  cards: {
    clearChart: {
      title: 'チャートが主役',
      left: 'ダークテーマ',
      mid: 'ライトテーマ',
      right: '最大9チャート',
    },
    drawing: {
      title: 'チャートに描画',
      body: '左のバーからツールを選びます。描画は銘柄ごとに保存され、アカウントで同期されます。',
      hint: '描画への変更は元に戻せます。',
    },
    affiliate: {
      title: '友だちを招待',
      body: '招待リンクを共有すると報酬を受け取れます。',
      callout: '招待コードはこちら',
      action: 'プログラムを見る',
    },
    updates: {
      title: 'その他の内容',
      body: 'すべてこの端末で動作し、相場はシミュレーションです。',
    },
  },
  updates: {
    groups: {
      markets: 'マーケット',
      workspace: 'ワークスペース',
    },
    items: {
      live: '株式、先物、為替、暗号資産のリアルタイムチャート',
      watchlist: 'グループ分けできるウォッチリスト',
      indicators: '設定を変更できる内蔵インジケーター',
      analyses: '纏論、スマートマネー、ダイバージェンスなどの分析',
      scripts: 'Pineスクリプトとバックテスト',
      alerts: '価格・インジケーター・ストラテジーのアラート',
      sync: 'レイアウト、ウォッチリスト、描画をアカウントで同期',
      settings: '5つの言語、4つのテーマ、カスタムショートカット',
      export: 'すべてのデータを1つのファイルにエクスポート',
    },
  },
}
