import {
  parseWordLibraryClearPreview,
  parseWordLibraryClearReceipt,
  type WordLibraryClear,
} from '../../contracts/brand/word-library.ts'
import { parseWordAddResult } from '../../contracts/brand/words.ts'
import { call, path, write } from '../call.ts'

/** Words that are put before and after keywords. */
export const wordLibrary = {
  prefixes: () => call('GET', '/brand-keywords/prefixes'),
  addPrefixes: (words: readonly string[]) =>
    write('POST', '/brand-keywords/prefixes', { body: { prefixes: words } }, parseWordAddResult),
  generatePrefixes: () => write('POST', '/brand-keywords/prefixes/generate'),
  deletePrefix: (prefixId: string) => write('DELETE', path`/brand-keywords/prefixes/${prefixId}`),

  suffixes: () => call('GET', '/brand-keywords/suffixes'),
  addSuffixes: (words: readonly string[]) =>
    write('POST', '/brand-keywords/suffixes', { body: { suffixes: words } }, parseWordAddResult),
  generateSuffixes: () => write('POST', '/brand-keywords/suffixes/generate'),
  deleteSuffix: (suffixId: string) => write('DELETE', path`/brand-keywords/suffixes/${suffixId}`),

  wordLibraryClearPreview: (scope: WordLibraryClear['scope']) =>
    call('GET', path`/brand-keywords/library-clear/preview?scope=${scope}`).then(
      parseWordLibraryClearPreview,
    ),
  clearWordLibrary: (request: WordLibraryClear) =>
    write('POST', '/brand-keywords/library-clear', { body: request }, parseWordLibraryClearReceipt),
}
