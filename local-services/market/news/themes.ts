/*
 * Lists the fields of policy that can fill a story: each `television` wording in wording.ts takes
 * one `Theme` and returns a `Story`. It is plain data without logic, and each entry carries its
 * Chinese and English name and, where one fits, a board.
 */
import type { Names } from '#local-services/market/catalogue/Instrument.ts'

/** A field of general policy, with the board that it concerns by its Chinese name. */
export interface Theme extends Names {
  /**
   * Left out where no board is named, as for vocational training, so a reader has to handle
   * undefined. It is a plain string, so the type checker won't notice a misspelt board.
   */
  board?: string
}

/**
 * `Theme[]` keeps `board` optional on every entry, whether or not it has one.
 */
export const THEMES: Theme[] = [
  { zh: '先进制造业集群', en: 'advanced manufacturing clusters', board: '机械设备' },
  { zh: '数字基础设施', en: 'digital infrastructure', board: '数据中心' },
  { zh: '老旧小区改造', en: 'the renewal of older housing' },
  { zh: '新能源汽车下乡', en: 'electric vehicles in the countryside', board: '新能源车' },
  { zh: '基层医疗服务', en: 'medical care in small towns', board: '医药生物' },
  { zh: '高标准农田建设', en: 'high-standard farmland', board: '农林牧渔' },
  { zh: '人工智能应用', en: 'uses of artificial intelligence', board: '人工智能' },
  { zh: '绿色低碳转型', en: 'the turn to low-carbon energy', board: '光伏' },
  { zh: '职业技能培训', en: 'vocational training' },
  { zh: '冷链物流网络', en: 'the cold-chain network', board: '交通运输' },
  { zh: '科技成果转化', en: 'bringing research to market' },
  { zh: '县域商业体系', en: 'shops and services in the counties', board: '商贸零售' },
  { zh: '智能电网建设', en: 'the smart power grid', board: '电力设备' },
  { zh: '生态保护修复', en: 'the restoration of nature reserves' },
  { zh: '低空经济试点', en: 'trials of the low-altitude economy', board: '低空经济' },
  { zh: '中小企业融资服务', en: 'loans for small companies', board: '银行' },
  { zh: '机器人产业创新', en: 'new ideas in robotics', board: '机器人' },
  { zh: '养老托育服务', en: 'care for the old and the very young' },
  { zh: '跨境贸易便利化', en: 'simpler cross-border trade', board: '跨境电商' },
  { zh: '城市轨道交通', en: 'urban railways' },
  { zh: '新型储能', en: 'new forms of energy storage', board: '储能' },
  { zh: '文化旅游融合', en: 'culture and tourism', board: '传媒' },
  { zh: '水利重点工程', en: 'large water projects' },
]
