// The figures in the books of listed companies: under which name a record has each, and the column that brings it.

export const INCOME_COLUMNS = {
  totalRevenue: 'total_revenue',
  revenue: 'revenue',
  totalCogs: 'total_cogs',
  operateProfit: 'operate_profit',
  totalProfit: 'total_profit',
  nIncome: 'n_income',
  nIncomeAttrP: 'n_income_attr_p',
  basicEps: 'basic_eps',
  dilutedEps: 'diluted_eps',
} as const

export const FINA_INDICATOR_COLUMNS = {
  roe: 'roe',
  roa: 'roa',
  grossProfitMargin: 'grossprofit_margin',
  netProfitMargin: 'netprofit_margin',
  debtToAssets: 'debt_to_assets',
  currentRatio: 'current_ratio',
  quickRatio: 'quick_ratio',
  eps: 'eps',
  bps: 'bps',
  cfps: 'cfps',
  revenueYoy: 'or_yoy',
  netProfitYoy: 'netprofit_yoy',
  opYoy: 'op_yoy',
} as const
