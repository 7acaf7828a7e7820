/**
 * Japanese wording for the introductory checklist. The done entry opens with 、 so that it can
 * follow a label, giving 銘柄を開く、完了; dropping the mark would run the two together. showAll puts its
 * count in brackets, as in すべての項目（15件）. Categories are named apart from the tasks, and nothing
 * here ties a task to one. The multi-chart hint states a maximum of nine, so it has to agree with
 * the layouts on offer.
 */
export default {
  title: 'はじめの一歩',
  intro: '項目を選ぶと、操作する場所を案内します。',
  allDone: 'すべて完了しました。',
  done: '、完了',
  showAll: 'すべての項目（{count}件）',
  dismiss: 'あとで',
  neverShow: '今後表示しない',
  categories: {
    beginner: '基本',
    expert: '応用',
    advanced: '上級',
  },
  tasks: {
    pickStock: {
      label: '銘柄を開く',
      description: '名前やコードで検索',
    },
    addWatchlist: {
      label: 'ウォッチリストに追加',
      description: '価格をいつでも確認',
    },
    viewMarket: {
      label: 'マーケットを見る',
      description: 'チャートの銘柄の指標・ニュース・資金の動き',
    },
    tryAi: {
      label: 'エージェントに質問',
      description: 'チャートの解説を聞く',
    },
    drawTrendline: {
      label: 'トレンドラインを引く',
      description: 'ツールを選び、2点をクリック',
    },
    addIndicator: {
      label: 'インジケーターを追加',
      description: 'RSIやボリンジャーバンドなど',
    },
    createAlert: {
      label: 'アラートを作成',
      description: '指定価格に達したら通知',
    },
    tryMultiscreen: {
      label: '複数のチャートを表示',
      description: '最大9つのレイアウトを選択',
    },
    useReplay: {
      label: 'リプレイする',
      description: '過去の値動きを1本ずつ再生',
    },
    openReviewWorkspace: {
      label: '1日を振り返る',
      description: '保有銘柄、メモ、翌日のプラン',
    },
    openOrderflow: {
      label: 'オーダーフローを開く',
      description: '買いと売りの約定を確認',
    },
    viewDragonList: {
      label: '龍虎榜を見る',
      description: '当日の売買上位を確認',
    },
    tryInvertScale: {
      label: '価格軸を反転',
      description: '同じ値動きを上下逆に表示',
    },
    tryReverse: {
      label: 'ストラテジーを比較',
      description: '1銘柄で複数をバックテスト',
    },
    runTemplate: {
      label: 'テンプレートを実行',
      description: '既成のストラテジーから開始',
    },
  },
}
