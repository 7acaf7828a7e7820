import { readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { isWithin, listSources } from '#tools/sources.js'
import { compareLanguages, flattenTexts, LOCALES } from './compareLanguages.js'

/** A key written out as the first argument of `t`. Keys put together at run time are left to the tests. */
const KEY_IN_CODE = /\bt\(\s*'([\w-]+(?:\.[\w-]+)+)'/g

/** Every language has the same keys and placeholders, and every key that the code names exists. */
export async function checkCatalogs(/** @type {string[]} */ paths) {
  const texts = await readTexts()
  const unequal = compareLanguages(texts).filter(({ key }) => concerns(key, paths))
  const known = new Set(Object.values(texts).flatMap((language) => [...language.keys()]))
  return [...unequal.map(({ key, fault }) => `${key}: ${fault}`), ...findUnknownKeys(known, paths)]
}

async function readTexts() {
  const texts = Object.fromEntries(LOCALES.map((locale) => [locale, new Map()]))
  for (const file of listSources('locales')) {
    const language = texts[posix.basename(file, '.ts')]
    const prefix = posix.dirname(file).split('/').slice(1).join('.')
    if (!language || !prefix) continue
    // These files are plain data, so they are valid JavaScript as they stand.
    const module = await import(`data:text/javascript,${encodeURIComponent(readFileSync(file, 'utf8'))}`)
    for (const [key, text] of flattenTexts(Object.values(module)[0], prefix)) language.set(key, text)
  }
  return texts
}

function concerns(/** @type {string} */ key, /** @type {string[]} */ paths) {
  return isWithin(`locales/${key.replaceAll('.', '/')}`, paths)
}

function findUnknownKeys(/** @type {Set<string>} */ known, /** @type {string[]} */ paths) {
  const files = listSources().filter((file) => /(?<!\.test)\.tsx?$/.test(file) && isWithin(file, paths))
  return files.flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(KEY_IN_CODE)]
      .filter(([, key = '']) => !known.has(key))
      .map(([, key]) => `${key}: used in ${file}, but in no catalogue`),
  )
}
