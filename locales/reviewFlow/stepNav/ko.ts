export default {
  stageAria: '단계',
  stepTooltip: '{label}: {criteria}',
  contribution: '이 단계에서 {count}종목',
  persisted: '완료 후 저장됨',
  planAfterPhases: '다음 거래일에 할 일',
  completedCount: '{completed}/{total} 완료',
  completedAria: '완료한 단계: {count}',
  holdingsAnalysis: '보유 종목',
  holdingsDone: '보유 종목 확인 완료',
  holdingsHint: '종목마다 판단하거나 그날의 메모를 남기기',
}
