/*
 * Table tests for board names and bios, each row pairing a text with the expected reason for
 * refusal, or null when it is accepted.
 */
import { expect, test } from 'vitest'
import { boardNameKey, countBioCharacters, validateBoardName, validateDrillBio } from './drillProfile.ts'

// Some rows also pin the order of the checks: "ada@home" must be email_like although @ is an
// illegal character too. Blanks around a name are trimmed, but one inside it is refused.
test.each([
  ['阿', 'length'],
  ['  ab  ', null],
  ['a'.repeat(17), 'length'],
  ['ada@home', 'email_like'],
  ['ada1234567', 'phone_like'],
  ['ada 1', 'charset'],
  ['Аda', 'charset'],
  ['ſyſtem', 'charset'],
  ['KESTRUNE_1', 'reserved'],
  ['看盘的_Ada', null],
])('the name "%s": %s', (name, reason) => expect(validateBoardName(name)).toBe(reason))

test('a radical that looks like a character is no other name', () => {
  expect(boardNameKey('\u2f00_Ada')).toBe(boardNameKey('一_ada'))
})

// The share code 600519 passes with six digits, one short of a long number. The years and averages
// do match as long numbers, but pass because their parts rise.
test.each([
  ['Ten years of charts, two of patience.', null],
  ['微信 ada_2020', 'bio_contact'],
  ['①③⑧-0013-8000', 'bio_contact'],
  ['❶❸❽-⓿⓿➊➂-⓼000', 'bio_contact'],
  ['1️⃣3️⃣8️⃣0️⃣0️⃣1️⃣3️⃣', 'bio_contact'],
  ['٠١٢٣٤٥٦٧', 'bio_contact'],
  ['see ada.example.com', 'bio_contact'],
  ['I held 600519 for 20 days', null],
  ['Trend line trader. I avoid losses.', null],
  ['On the market 2015-2024, with MA 5 10 20 60 120', null],
  ['LINE ada2020', 'bio_contact'],
  ['my line: adatrades', 'bio_contact'],
  ['加wx adatrades', 'bio_contact'],
  ['wechat id adatrades', 'bio_contact'],
  ['010-6552-9988', 'bio_contact'],
  ['👨‍👩‍👧‍👦'.repeat(160), null],
  ['字'.repeat(161), 'bio_length'],
])('the bio "%s": %s', (bio, reason) => expect(validateDrillBio(bio)).toBe(reason))

test('a family of emoji is one character', () => expect(countBioCharacters('👨‍👩‍👧‍👦 a')).toBe(3))
