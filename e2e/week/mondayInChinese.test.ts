/*
 * Registers the Monday journey with its pages in Chinese.
 */
import { monday } from './monday.ts'

monday('zh-CN')
