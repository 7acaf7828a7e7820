/*
 * Registers the Monday journey with its pages in English.
 */
import { monday } from './monday.ts'

monday('en')
