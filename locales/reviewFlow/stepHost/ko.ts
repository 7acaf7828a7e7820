export default {
  historicalDate: '{date}의 이 단계는 볼 수 없습니다',
  historicalBody: '여기서는 최신 복기만 편집할 수 있습니다. 그날의 시장, 보유 종목, 매매 계획은 계속 볼 수 있습니다.',
  globalCutoff: '데이터',
  sourceStatus: '출처',
  pausedDomains: '표시 안 함',
  pausedDomainList: '섹터, 뉴스, 관찰 종목',
}
