// The invented brokerage branches, and the traders who are known to act through some of them.
import { uniform } from '#local-services/market/random.ts'
import { HEAD_OFFICE } from '#packages/core/markets/dragonSeats.ts'

const BROKERS = '岚桥 澄湾 屹峰 珩川 砚溪 沐野 璟衡 朔原 昀庭 峤林 瀚舟 棠岭'.split(' ')
const CITIES = '上海 深圳 杭州 成都 宁波 南京 武汉 厦门 西安 佛山 绍兴 长沙 苏州 青岛'.split(' ')
const ROADS = '湖滨路 解放路 滨江大道 建设路 中山东路 人民西路 新华街 学院路 和平路'.split(' ')
const BRANCH_COUNT = 90
/** The last branches are the head offices of the first brokers. */
const HEAD_OFFICE_COUNT = 6

/** Invented names, each with the number of its branches. */
const TRADERS: [name: string, branchCount: number][] = [
  ['听潮客', 3],
  ['北巷先生', 2],
  ['松间月', 1],
  ['一苇渡', 2],
  ['南窗居士', 3],
  ['晚渡人', 1],
  ['青石板', 2],
  ['半山会', 3],
  ['老港湾', 1],
  ['拾穗者', 2],
  ['白鹭洲', 2],
  ['长亭外', 1],
]

export interface Branch {
  id: string
  name: string
  /** The trader who is known to act through it. */
  trader: Trader | undefined
}

export interface Trader {
  id: string
  name: string
}

export const BRANCHES: readonly Branch[] = listBranches()
export const TRADERS_BRANCHES = BRANCHES.filter(({ trader }) => trader)
export const OTHER_BRANCHES = BRANCHES.filter(({ trader }) => !trader)

export function pick<Item>(items: readonly Item[], key: number, index: number): Item {
  return items[Math.floor(uniform(key, index) * items.length)]!
}

function listBranches(): Branch[] {
  const traders = TRADERS.flatMap(([name, count], i) => Array<Trader>(count).fill({ id: `trader-${i + 1}`, name }))
  // The lists' lengths have no common factor with their steps, so no name comes twice.
  return Array.from({ length: BRANCH_COUNT }, (_, i) => ({
    id: `branch-${i + 1}`,
    name: `${BROKERS[i % 12]}证券股份有限公司${
      i < BRANCH_COUNT - HEAD_OFFICE_COUNT
        ? `${CITIES[(i * 3 + Math.floor(i / 42)) % 14]}${ROADS[i % 9]}证券营业部`
        : HEAD_OFFICE
    }`,
    trader: traders[i],
  }))
}
