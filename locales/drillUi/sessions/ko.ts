export default {
  attemptNo: '아레나 {no}번째',
  attemptVoid: '반영 안 됨',
}
