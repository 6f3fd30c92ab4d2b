import { DOUYIN_MANAGE } from '../../accounts/login-rules/platform-editors.ts'
import type { ResultWindow } from '../../publishing/results/machine/read-options.ts'
import type { PageResultSource, WorkList } from '../../publishing/results/result-source.ts'
import { prepareDouyinContent } from './content/douyin-content.ts'
import { publicDouyinUrl } from './douyin-addresses.ts'
import { kindLabel } from './douyin-commands.ts'
import { DOUYIN_PAGES, type DouyinWindow } from './douyin-window.ts'
import { DouyinCreatorObserver } from './works/douyin-creator-observer.ts'
import type { ExpectedWork } from './works/douyin-work-match.ts'

export const DOUYIN_RECHECK: PageResultSource = {
  pages: DOUYIN_PAGES,
  publicUrl: (address) => publicDouyinUrl(address),
  manager: { url: DOUYIN_MANAGE },
  prepare(article) {
    const prepared = prepareDouyinContent(article)
    const { mediaKind, title, caption, text } = prepared
    const content = { mediaKind, title, caption, text }
    const imageCount = prepared.mediaKind === 'image' ? prepared.images.length : 0
    return {
      content,
      name: kindLabel(mediaKind),
      publicUrl: (address) => publicDouyinUrl(address, mediaKind),
      watchWorks: (browser) => watchWorks(browser, { ...content, imageCount }),
    }
  },
}

/** A run's own window has been listening since before the click, and so knows the work's id. */
function watchWorks(
  browser: ResultWindow & Partial<Pick<DouyinWindow, 'readDouyinCreatorWork'>>,
  work: Omit<ExpectedWork, 'sinceMs' | 'nowMs'>,
): WorkList {
  const { readDouyinCreatorWork } = browser
  const observer = readDouyinCreatorWork
    ? { match: readDouyinCreatorWork, dispose() {} }
    : new DouyinCreatorObserver(browser.window.webContents)
  return {
    match: async (period) => observer.match({ ...work, ...period }),
    dispose: () => observer.dispose(),
  }
}
