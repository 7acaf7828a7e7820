/**
 * Korean news filter names; cn is spelled out as 중국 본토.
 */
export default { all: '전체', cn: '중국 본토', global: '글로벌' }
