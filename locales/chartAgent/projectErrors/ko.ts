/**
 * Korean failure messages for project operations; undoFailed concerns restoring a project.
 */
export default {
  listFailed: '프로젝트를 불러오지 못했습니다',
  createFailed: '프로젝트를 만들지 못했습니다',
  renameFailed: '프로젝트 이름을 변경하지 못했습니다',
  deleteFailed: '프로젝트를 삭제하지 못했습니다',
  undoFailed: '프로젝트를 복원하지 못했습니다',
}
