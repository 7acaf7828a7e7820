import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

/** Numbers and Latin names are read best when English comes second. */
export const LANGUAGES = ['chi_sim', 'eng']
/** The packages also have smaller data, which misses many of the characters in companies' names. */
const DATA_VERSION = '4.0.0'

const installed = createRequire(import.meta.url)

export function dataFileName(language: string): string {
  return `${language}.traineddata.gz`
}

/** Throws when the language isn't installed. */
export function dataFileOf(language: string): string {
  const folder = dirname(installed.resolve(`@tesseract.js-data/${language}/package.json`))
  return join(folder, DATA_VERSION, dataFileName(language))
}

export function isRecognitionInstalled(): boolean {
  try {
    installed.resolve('tesseract.js')
    return LANGUAGES.every((language) => existsSync(dataFileOf(language)))
  } catch {
    return false
  }
}
