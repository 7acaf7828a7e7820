export default {
  catalog: {
    notSaved: '스크립트를 저장하지 못했습니다. 다시 시도하세요.',
    originalMissing: '원본 스크립트가 없습니다. 새 스크립트로 저장하세요.',
    writeNotStarted: '변경 내용을 저장하지 못했습니다. 다시 시도하세요.',
  },
  runner: {
    cancelled: '스크립트 실행을 취소했습니다',
    notReady: '스크립트 편집기가 아직 준비되지 않았습니다. 다시 시도하세요.',
  },
}
