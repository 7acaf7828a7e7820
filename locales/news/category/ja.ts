/**
 * Japanese news filter names; cn is spelled out as 中国本土.
 */
export default { all: 'すべて', cn: '中国本土', global: 'グローバル' }
