// The forms in which requests have the verbs of Japanese and Korean. The vocabulary holds them in their dictionary form.

/** What stands for the last sign of a Japanese verb before ない, before ます, before て, and in "let's". */
const JAPANESE_ENDINGS: Record<string, readonly [string, string, string, string]> = {
  う: ['わ', 'い', 'って', 'おう'],
  く: ['か', 'き', 'いて', 'こう'],
  ぐ: ['が', 'ぎ', 'いで', 'ごう'],
  す: ['さ', 'し', 'して', 'そう'],
  つ: ['た', 'ち', 'って', 'とう'],
  ぶ: ['ば', 'び', 'んで', 'ぼう'],
  む: ['ま', 'み', 'んで', 'もう'],
  る: ['ら', 'り', 'って', 'ろう'],
}
/** Behind these, る is only put at the end: 変える, 閉じる. */
const BEFORE_RU = /[えけげせぜてでねべめれいきぎしじちにびみり]る$/

/** 消す, 消さ(ないで), 消し(たい), 消し(といて), 消して, 消そう */
export function japaneseForms(verb: string): string[] {
  const [stem, last] = [verb.slice(0, -1), verb.at(-1)!]
  if (BEFORE_RU.test(verb)) return [verb, stem, `${stem}て`, `${stem}よう`]
  const endings = JAPANESE_ENDINGS[last]
  if (!endings) return [verb]
  const forms = endings.map((ending) => stem + ending)
  return [...new Set([verb, ...forms, forms[2]!.slice(0, -1)])]
}

const [FIRST_SYLLABLE, FINALS, VOWELS] = [0xac00, 28, 21]
const [FINAL_N, FINAL_L] = [4, 8]
const [A, O, U, EU, I] = [0, 8, 13, 18, 20]
/** The vowel before an ending that begins with 어: 바꾸 + 어 is 바꿔. The others swallow it. */
const JOINED: Record<number, number> = { [O]: 9, [U]: 14, [EU]: 4, [I]: 6 }
const THEN = [' 다음', ' 다음에', ' 뒤', ' 뒤에', ' 후', ' 후에']

/** 지우(고), 지워(줘), 지울(게), 지운 다음에. The dictionary form itself asks for nothing. */
export function koreanForms(verb: string): string[] {
  if (!/[가-힣]다$/.test(verb)) return [verb]
  const stem = verb.slice(0, -1)
  const [before, last] = [stem.slice(0, -1), stem.charCodeAt(stem.length - 1) - FIRST_SYLLABLE]
  const [final, vowel] = [last % FINALS, Math.floor(last / FINALS) % VOWELS]
  const withLast = (change: number) => before + String.fromCharCode(FIRST_SYLLABLE + last + change)
  const isOpen = final === 0
  const polite = isOpen
    ? withLast(((JOINED[vowel] ?? vowel) - vowel) * FINALS)
    : stem + (vowel === A || vowel === O ? '아' : '어')
  const future = isOpen ? withLast(FINAL_L) : final === FINAL_L ? stem : `${stem}을`
  const past = isOpen ? withLast(FINAL_N) : final === FINAL_L ? withLast(FINAL_N - FINAL_L) : `${stem}은`
  return [...new Set([stem, polite, future, ...THEN.map((then) => past + then)])]
}
