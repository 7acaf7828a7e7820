/*
 * Examines the studio, and the start screens that other desk tours skip.
 */
import { readsWell } from './readsWell.ts'

readsWell('studio')
