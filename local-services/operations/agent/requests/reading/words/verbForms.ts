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

export interface VerbForms {
  asking: readonly string[]
  /** They ask how it is done. */
  wondering: readonly string[]
  /** "Instead of deleting it" */
  denying: readonly string[]
}

/** 消す, 消さ(ないで), 消し(たい), 消し(といて), 消して, 消そう */
export function japaneseForms(verb: string): VerbForms {
  const [stem, last] = [verb.slice(0, -1), verb.at(-1)!]
  const noun = verb.endsWith('する') && verb.slice(0, -2)
  if (noun)
    return { asking: [verb, `${noun}し`, `${noun}して`], wondering: [`${verb}には`], denying: [`${verb}代わりに`] }
  const endings = BEFORE_RU.test(verb) ? ['', '', 'て', 'よう'] : JAPANESE_ENDINGS[last]
  if (!endings) return { asking: [verb], wondering: [], denying: [] }
  const [denied, polite, joined, together] = endings.map((ending) => stem + ending)
  const asking = new Set([verb, denied!, polite!, joined!, joined!.slice(0, -1), together!])
  return {
    asking: [...asking],
    wondering: [`${verb}には`, `${verb}方法`, `${verb}やり方`, `${polite!}方`],
    denying: [`${verb}代わりに`, `${verb}かわりに`, `${verb}のではなく`],
  }
}

const [FIRST_SYLLABLE, FINALS, VOWELS] = [0xac00, 28, 21]
const [FINAL_N, FINAL_L] = [4, 8]
const [A, O, U, EU, I] = [0, 8, 13, 18, 20]
/** The vowel before an ending that begins with 어: 바꾸 + 어 is 바꿔. The others swallow it. */
const JOINED: Record<number, number> = { [O]: 9, [U]: 14, [EU]: 4, [I]: 6 }
const INSTEAD = ['는 대신', '는 대신에', '는 게 아니라']
const HOW = ['는 법', '는법', '는 방법', '는 거', '는 건']
const THEN = [' 다음', ' 다음에', ' 뒤', ' 뒤에', ' 후', ' 후에']

/** 지우(고), 지워(줘), 지울(게), 지운 다음에. The dictionary form itself asks for nothing. */
export function koreanForms(verb: string): VerbForms {
  // 부탁드립니다 is a form already.
  if (!/[^니]다$/.test(verb)) return { asking: [verb], wondering: [], denying: [] }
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
  const asking = new Set([stem, polite, future, ...THEN.map((then) => past + then)])
  // The ㄹ of 열다 is gone in 여는 법.
  const present = final === FINAL_L ? withLast(-FINAL_L) : stem
  return {
    asking: [...asking],
    wondering: HOW.map((how) => present + how).concat(`${stem}려면`),
    denying: INSTEAD.map((instead) => present + instead),
  }
}
