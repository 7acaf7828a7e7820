/**
 * Traditional Chinese news filter names; cn reads A股, naming the share market.
 */
export default { all: '全部', cn: 'A股', global: '全球' }
