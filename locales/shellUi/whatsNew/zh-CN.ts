/**
 * Simplified Chinese texts for the release notes, described as running up to the newest at the
 * end. done is worded as an acknowledgement, "got it", instead of a literal "done". The card named
 * updates introduces a release's remaining changes; the separate top-level updates block supplies
 * group headings and item lines. Numbers such as nine charts or five languages are written as
 * characters, so no placeholder fills them in.
 */
export default {
  title: '新功能',
  description: '各版本的说明，最新的在最后。',
  released: '{date} 发布',
  latest: '最新',
  read: '已读',
  unread: '未读',
  done: '知道了',
  playVideo: '播放视频',
  cards: {
    clearChart: {
      title: '图表就是全部',
      left: '深色主题',
      mid: '浅色主题',
      right: '最多九张图表',
    },
    drawing: {
      title: '在图表上绘图',
      body: '从左侧工具栏选择工具。绘图随标的保存，并跟随账号同步。',
      hint: '绘图的每一步修改都可以撤销。',
    },
    affiliate: {
      title: '邀请好友',
      body: '分享邀请链接，获得返佣。',
      callout: '邀请码在这里',
      action: '查看推广计划',
    },
    updates: {
      title: '本次还有',
      body: '一切都在本机运行，所有行情均为模拟数据。',
    },
    agent: {
      title: '向 Agent 提问',
      body: '它用数据回答并注明来源，还能选股、在图表上绘图。',
    },
    market: {
      title: '图表旁看市场',
      body: '排行、板块和公司资料都在右侧面板中打开。',
    },
    review: {
      title: '每日复盘',
      body: '收盘后，在一个窗口里查看持仓、观察股和作战单。',
    },
    training: {
      title: '用历史行情训练',
      body: '在隐去名称的股票上逐根 K 线交易，结束后查看每笔交易的得失。',
    },
    lessons: {
      title: '结合图表的课程',
      body: '每节课讲解一种形态，并在当前图表上找出它。',
    },
    windows: {
      title: '独立的图表窗口',
      body: '在桌面窗口中，可以把图表移到另一块屏幕上，绘图和设置处处一致。',
    },
    phone: {
      title: '手机屏幕也适用',
      body: '同一个账号的图表、自选股和预警，按小屏幕排版。',
    },
  },
  updates: {
    groups: {
      markets: '行情',
      workspace: '工作区',
    },
    items: {
      live: '股票、期货、外汇和加密货币的实时图表',
      watchlist: '支持分组的自选股',
      indicators: '可调整参数的内置指标',
      analyses: '缠论、聪明钱、背离等分析',
      scripts: 'Pine 脚本与回测',
      alerts: '价格、指标和策略预警',
      sync: '布局、自选股和绘图跟随账号同步',
      settings: '五种语言、四款主题和自定义快捷键',
      export: '一键导出全部数据',
    },
  },
}
