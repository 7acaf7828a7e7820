/**
 * Holds the Simplified Chinese text for a list of starter tasks in a charting workspace. Each task
 * pairs a short label with a one-line description, and three category names grade the list from
 * beginner upwards. The done text opens with a full-width comma because it reads as a suffix, so
 * 切换标的 becomes 切换标的，已完成. Go by the wording rather than the key when editing: tryReverse is
 * labelled as a strategy ranking that backtests several strategies on one instrument. Keep {count}
 * intact, as the total is put there.
 */
export default {
  title: '新手任务',
  intro: '选择一项，查看在哪里操作。',
  allDone: '全部完成，工作台交给你了。',
  done: '，已完成',
  showAll: '全部 {count} 项',
  dismiss: '稍后',
  neverShow: '不再显示',
  categories: {
    beginner: '入门',
    expert: '进阶',
    advanced: '高级',
  },
  tasks: {
    pickStock: {
      label: '切换标的',
      description: '按名称或代码搜索',
    },
    addWatchlist: {
      label: '加入自选',
      description: '随时查看最新价格',
    },
    viewMarket: {
      label: '查看市场',
      description: '图表标的的数据、资讯与资金',
    },
    tryAi: {
      label: '向 Agent 提问',
      description: '让它解读当前图表',
    },
    drawTrendline: {
      label: '画一条趋势线',
      description: '选择工具，再点击两个位置',
    },
    addIndicator: {
      label: '添加指标',
      description: '例如 RSI 或布林带',
    },
    createAlert: {
      label: '创建预警',
      description: '价格到达时收到通知',
    },
    tryMultiscreen: {
      label: '多图同屏',
      description: '最多可同时显示九张图表',
    },
    useReplay: {
      label: '回放历史行情',
      description: '逐根 K 线重看走势',
    },
    openReviewWorkspace: {
      label: '每日复盘',
      description: '持仓、笔记与明日计划',
    },
    openOrderflow: {
      label: '查看订单流',
      description: '观察买卖双方的成交',
    },
    viewDragonList: {
      label: '查看龙虎榜',
      description: '当日买卖最多的席位',
    },
    tryInvertScale: {
      label: '反转价格轴',
      description: '倒过来看同一段走势',
    },
    tryReverse: {
      label: '策略排名',
      description: '在同一标的上回测多个策略',
    },
    runTemplate: {
      label: '运行策略模板',
      description: '从现成的策略开始',
    },
  },
}
