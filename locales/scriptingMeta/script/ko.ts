/**
 * Supplies Korean wording for script saves and runs, grouped under catalog, runner and save.
 * Messages ending in a request to retry suit failures the user can repeat, while originalMissing
 * asks for a new script instead, because there is no source left to write back to.
 */
export default {
  catalog: {
    notSaved: '스크립트를 저장하지 못했습니다. 다시 시도하세요.',
    originalMissing: '원본 스크립트가 없습니다. 새 스크립트로 저장하세요.',
    writeNotStarted: '변경 내용을 저장하지 못했습니다. 다시 시도하세요.',
  },
  runner: {
    cancelled: '스크립트 실행을 취소했습니다',
    notReady: '스크립트 스튜디오가 아직 준비되지 않았습니다. 다시 시도하세요.',
  },
  save: {
    savedLocal: '이 기기에 저장했습니다',
    cancelled: '저장을 취소했습니다',
    stoppedWaiting: '대기를 중단했습니다. 저장은 완료될 수 있습니다.',
    accountChanged: '계정이 바뀌어 스크립트를 저장하지 않았습니다',
    sourceChanged: '코드가 바뀌어 저장하지 않았습니다',
    contextChangedNotContinued: '스크립트 또는 계정이 바뀌어 저장을 중단했습니다',
    changedDuringSave: '저장하는 동안 스크립트가 바뀌었습니다. 다시 저장하세요.',
    unconfirmedChanged: '저장을 확인하기 전에 계정이 바뀌었습니다',
    editorClosed: '저장이 끝나기 전에 스튜디오를 닫았습니다',
    storageNotReady: '저장소가 아직 준비되지 않았습니다. 잠시 후 다시 시도하세요.',
    localFailed: '이 기기에 스크립트를 저장하지 못했습니다',
    autoFailed: '스크립트를 자동 저장하지 못했습니다',
  },
}
