/**
 * Holds the Traditional Chinese text for the starter tasks, with the same keys as the Simplified
 * Chinese set. The wording is localised, not just converted by character: indicators are 新增 rather
 * than 添加, alerts are 警示 rather than 预警, and a candlestick is K 棒 rather than K 线. The done text
 * starts with a full-width comma so that it can follow other text directly. In showAll the {count}
 * marker must survive edits, since the number of tasks is shown through it.
 */
export default {
  title: '新手任務',
  intro: '選擇一項，查看在哪裡操作。',
  allDone: '全部完成，工作台交給你了。',
  done: '，已完成',
  showAll: '全部 {count} 項',
  dismiss: '稍後',
  neverShow: '不再顯示',
  categories: {
    beginner: '入門',
    expert: '進階',
    advanced: '高階',
  },
  tasks: {
    pickStock: {
      label: '切換標的',
      description: '依名稱或代碼搜尋',
    },
    addWatchlist: {
      label: '加入自選',
      description: '隨時查看最新價格',
    },
    viewMarket: {
      label: '查看市場',
      description: '圖表標的的數據、資訊與資金',
    },
    tryAi: {
      label: '向 Agent 提問',
      description: '讓它解讀目前圖表',
    },
    drawTrendline: {
      label: '畫一條趨勢線',
      description: '選擇工具，再點選兩個位置',
    },
    addIndicator: {
      label: '新增指標',
      description: '例如 RSI 或布林通道',
    },
    createAlert: {
      label: '建立警示',
      description: '價格到達時收到通知',
    },
    tryMultiscreen: {
      label: '多圖並列',
      description: '最多可同時顯示九張圖表',
    },
    useReplay: {
      label: '回放歷史行情',
      description: '逐根 K 棒重看走勢',
    },
    openReviewWorkspace: {
      label: '每日複盤',
      description: '持股、筆記與明日計畫',
    },
    openOrderflow: {
      label: '查看訂單流',
      description: '觀察買賣雙方的成交',
    },
    viewDragonList: {
      label: '查看龍虎榜',
      description: '當日買賣最多的席位',
    },
    tryInvertScale: {
      label: '反轉價格軸',
      description: '倒過來看同一段走勢',
    },
    tryReverse: {
      label: '策略排名',
      description: '在同一標的上回測多個策略',
    },
    runTemplate: {
      label: '執行策略範本',
      description: '從現成的策略開始',
    },
  },
}
