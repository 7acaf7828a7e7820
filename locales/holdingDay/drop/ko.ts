/**
 * Korean texts for dropping screenshots; `{n}` counts the files left out.
 */
export default {
  here: '보유 종목 화면을 여기에 놓으세요',
  heic: 'HEIC 이미지는 읽을 수 없습니다. JPEG나 PNG로 저장하세요.',
  imagesOnly: '이미지만 읽을 수 있습니다',
  ignored: '이미지가 아닌 파일 {n}개를 제외했습니다',
}
