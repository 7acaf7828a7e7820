// The remark below an answer that names its unread figures, written and read back.
import { listText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, LANGUAGES, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { figuresIn } from './figures.ts'

const MAX_NAMED_FIGURES = 12

const UNREAD: Texts = {
  'zh-CN': '以下数字没有数据来源：{figures}',
  'zh-TW': '以下數字沒有資料來源：{figures}',
  en: 'No data was read for: {figures}',
  ja: '次の数値にはデータの出典がありません：{figures}',
  ko: '다음 수치는 데이터 출처가 없습니다: {figures}',
}

/** A model sees the user's pictures, and nobody here can look their figures up. */
const MAYBE_PICTURED: Texts = {
  'zh-CN': '以下数字可能来自图片，未经核对：{figures}',
  'zh-TW': '以下數字可能來自圖片，未經核對：{figures}',
  en: 'Not checked, as they may come from the picture: {figures}',
  ja: '次の数値は画像から読み取った可能性があり、確認していません：{figures}',
  ko: '다음 수치는 이미지에서 읽었을 수 있으며 확인하지 않았습니다: {figures}',
}

export function remarkOnUnread(
  figures: Iterable<string>,
  { language, hasPictures }: { language: Language; hasPictures: boolean },
): string {
  const named = [...new Set(figures)].slice(0, MAX_NAMED_FIGURES)
  return fillText((hasPictures ? MAYBE_PICTURED : UNREAD)[language], { figures: listText(named, language) })
}

/** The values that the remarks below an answer call unread. `isFull` when there may have been more of them. */
export function unreadIn(remarks: readonly string[]): { values: Set<number>; isFull: boolean } {
  const beginnings = [UNREAD, MAYBE_PICTURED].flatMap((texts) => {
    return LANGUAGES.map((language) => fillText(texts[language], { figures: '' }))
  })
  const figures = remarks.flatMap((remark) => {
    const beginning = beginnings.find((text) => remark.startsWith(text))
    return beginning === undefined ? [] : figuresIn(remark.slice(beginning.length))
  })
  return { values: new Set(figures.map(({ value }) => value)), isFull: figures.length >= MAX_NAMED_FIGURES }
}
