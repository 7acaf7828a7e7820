/**
 * Traditional Chinese texts for the release notes, with the keys nested as in English. The wording
 * follows regional usage and isn't a character-by-character conversion: video is 影片, a candlestick
 * is K 棒 and undo is 復原. {date} must stay in released, since the date appears nowhere else in the
 * text. The affiliate card splits its message into a body, a callout beside the code and an action
 * label.
 */
export default {
  title: '新功能',
  description: '各版本的說明，最新的在最後。',
  released: '{date} 發布',
  latest: '最新',
  read: '已讀',
  unread: '未讀',
  done: '知道了',
  playVideo: '播放影片',
  cards: {
    clearChart: {
      title: '圖表就是全部',
      left: '深色主題',
      mid: '淺色主題',
      right: '最多九張圖表',
    },
    drawing: {
      title: '在圖表上繪圖',
      body: '從左側工具列選擇工具。繪圖隨標的儲存，並跟隨帳號同步。',
      hint: '繪圖的每一步修改都可以復原。',
    },
    affiliate: {
      title: '邀請好友',
      body: '分享邀請連結，獲得回饋。',
      callout: '邀請碼在這裡',
      action: '查看推廣計畫',
    },
    updates: {
      title: '本次還有',
      body: '一切都在本機執行，所有行情均為模擬資料。',
    },
    agent: {
      title: '向 Agent 提問',
      body: '它以數據回答並註明來源，還能選股、在圖表上繪圖。',
    },
    market: {
      title: '在圖表旁看市場',
      body: '排行、板塊和公司資料都在右側面板中開啟。',
    },
    review: {
      title: '每日複盤',
      body: '收盤後，在同一個視窗查看持股、觀察股和作戰單。',
    },
    training: {
      title: '用歷史行情訓練',
      body: '在隱去名稱的股票上逐根 K 棒交易，結束後查看每筆交易的得失。',
    },
    lessons: {
      title: '結合圖表的課程',
      body: '每堂課講解一種型態，並在目前的圖表上找出它。',
    },
    windows: {
      title: '獨立的圖表視窗',
      body: '在桌面視窗中，可以把圖表移到另一個螢幕，繪圖和設定處處一致。',
    },
    phone: {
      title: '手機螢幕也適用',
      body: '同一個帳號的圖表、自選股和警示，按小螢幕排版。',
    },
  },
  updates: {
    groups: {
      markets: '行情',
      workspace: '工作區',
    },
    items: {
      live: '股票、期貨、外匯與加密貨幣的即時圖表',
      watchlist: '支援群組的自選股',
      indicators: '可調整參數的內建指標',
      analyses: '纏論、聰明錢、背離等分析',
      scripts: 'Pine 腳本與回測',
      alerts: '價格、指標與策略警示',
      sync: '版面、自選股與繪圖跟隨帳號同步',
      settings: '五種語言、四款主題與自訂快速鍵',
      export: '一鍵匯出全部資料',
    },
  },
}
