/** The platform's pages in small, each in a document of its own: a slot can't be taken back. */
import { onTestFinished } from 'vitest'
import { XIAOHONGSHU } from '../../../../core/settings/platforms.ts'
import { CREATOR_ORIGIN } from '../../xiaohongshu-addresses.ts'

/**
 * Fixed ids keep the addresses and expected values the same in every run.
 */
export const BINDING_ID = '11111111-1111-4111-8111-111111111111'
export const OTHER_ID = '22222222-2222-4222-8222-222222222222'
/**
 * Built from the platform's own settings, so the tests follow when the preview hosts change.
 */
export const KEY = `https://${XIAOHONGSHU.previewHosts[0]}/image`
export const BLOB = `blob:${CREATOR_ORIGIN}/${OTHER_ID}`

/**
 * No image file is ever loaded here, so without fixed sizes these elements might have no box and
 * would not count as shown.
 */
const STYLE = `<style>
  img, .cover-image-new, .d-switch-simulator { display: block; width: 20px; height: 10px }
  .veil { position: fixed; inset: 0 }
</style>`

export class TestPage {
  readonly document: Document
  private readonly window: typeof globalThis
  private readonly pageFunction: string

  /**
   * The frame must be in the document before its window is read, because a detached iframe has
   * none. The address is replaced before any page function runs, since the reader refuses a
   * foreign origin.
   */
  constructor(pageFunction: string, markup: string) {
    const frame = document.createElement('iframe')
    frame.style.cssText = 'width: 400px; height: 300px'
    document.body.append(frame)
    onTestFinished(() => frame.remove())
    this.pageFunction = pageFunction
    this.window = frame.contentWindow as unknown as typeof globalThis
    this.document = this.window.document
    // Writable, so that a test can assign another address later.
    Object.defineProperty(this.document, 'URL', { value: `${CREATOR_ORIGIN}/`, writable: true })
    this.document.head.innerHTML = STYLE
    this.show(markup)
  }

  /** An image pretends to have loaded its `data-src`. */
  show(markup: string): void {
    this.document.body.innerHTML = markup
    // Only images present at this moment get the pretended properties. Those that `add` brings in
    // later keep the browser's own.
    for (const image of this.document.images) {
      // A getter, so a later change to `data-src` shows at once in both `src` and `currentSrc`.
      const address = { get: () => image.dataset.src }
      const size = { value: 10 }
      const loaded = { naturalWidth: size, naturalHeight: size }
      Object.defineProperties(image, { src: address, currentSrc: address, ...loaded })
    }
  }

  /**
   * Evaluates the function in the frame's own window, so that its `document` and its `instanceof`
   * checks refer to the frame. The answer must come synchronously and passes through JSON, which
   * drops undefined fields and leaves plain data that `toEqual` can compare across windows.
   */
  run(name: string, input: object = {}): Record<string, unknown> {
    const call = `(${this.pageFunction})(${JSON.stringify(name)}, ${JSON.stringify(input)})`
    return JSON.parse(JSON.stringify(this.window.eval(call))) as Record<string, unknown>
  }

  /**
   * Returns the first match and throws if there is none, so a misspelt selector fails the test
   * instead of silently changing nothing.
   */
  find(selector: string): HTMLElement {
    const found = this.document.querySelector<HTMLElement>(selector)
    if (!found) throw new Error(`the page has no ${selector}`)
    return found
  }

  add(selector: string, markup: string): void {
    this.find(selector).insertAdjacentHTML('beforeend', markup)
  }

  /** Puts a copy in an element's place, as a page does that renders anew. */
  remount(selector: string): void {
    // The clone has the same markup but is another node. References to the old one now point
    // outside the page, and listeners and the pretended image properties are not copied.
    const old = this.find(selector)
    old.replaceWith(old.cloneNode(true))
  }

  /** Leaves what the source editor leaves once it has bound the draft's image. */
  bindDraft() {
    // Needs the source editor's markup on the page: the layout markup has no textarea, so `find`
    // would throw.
    const [title, body] = [this.find('textarea'), this.find('.tiptap')]
    const [img, block] = [this.find('img'), this.find('[data-dom-type="image"]')]
    const shown = { blob: BLOB, source: BLOB, representation: 'local-decoded' }
    // The prefix is the text that stands before the image in the editor, including its space.
    const entry = { img, block, key: KEY, prefix: '甲 ', position: 3, attempt: 'a', ...shown }
    const texts = {
      titleValue: '标题',
      sourceText: '甲乙',
      expectedText: '甲 乙',
      markerList: '[]',
    }
    // The store and the review below hold the same title and body elements, so remounting either
    // one makes both of them stale.
    const store = { title, body, entries: [entry], rootId: 1, viewId: 2, failed: '', ...texts }
    const expected = { nonce: 'n', title: '标题', text: '甲乙', allowConfirm: false }
    const review = { title, body, expected, submitted: null, formPermit: null, consumed: false }
    // The store hangs on the document and the review on the window. The objects themselves are
    // returned, so a test can alter them and the page sees the change.
    Object.assign(this.document, { __vyrXhsSourceBindings: store })
    Object.assign(this.window, { __vyrXhsReview: review })
    return { store, entry, review }
  }
}

/**
 * Its title, its two texts and the image address agree with what `bindDraft` records. Change them
 * together.
 */
export const SOURCE_EDITOR = `<textarea>标题</textarea>
  <div class="tiptap ProseMirror" contenteditable="true"><p>甲 </p><div data-dom-type="image"><img data-src="${BLOB}"></div><p>乙</p></div>
  <button>一键排版</button>`

const TEMPLATES = `<div class="template-list">
  <div class="template-card other"><div class="template-title">清新简约</div></div>
  <div class="template-card plain selected"><div class="template-title">优雅 几何</div></div>
</div>`

/**
 * The numbers 1/2 and 2/2, the total 共2张 and the two cards must agree, or the reader refuses the
 * base page and the tests built on it fail. The title is split into three lines to show that they
 * are joined.
 */
export const LAYOUT = `<div class="edit-page edit-page-new"><div class="edit-page-center">
  <div class="edit-left"><div class="editor-wrapper">
    <div class="editor-container"><div class="editor-cards-container"><div class="editor-cards-wrapper">
      <div class="cover-outer-container"><div class="card-page">1/2</div><div class="cover-container">
        <div class="title-wrap" data-dom-type="title">
          <div class="title-line"><span>一</span></div>
          <div class="title-line"><span>二</span></div>
          <div class="title-line"><span>三</span></div>
        </div>
      </div></div>
      <div class="card-outer-container"><div class="card-page">2/2</div>
        <div class="editor-item"><div class="editor-content"><div class="tiptap ProseMirror" contenteditable="true">
          <div data-node-view-wrapper data-dom-type="text"><div data-node-view-content data-dom-type="paragraph">甲 </div></div>
          <div data-node-view-wrapper data-dom-type="image" contenteditable="false">
            <div data-dom-type="img-wrapper"><div class="resizable-image-container">
              <img data-dom-type="img" class="resizable-image" data-src="${KEY}">
            </div></div>
          </div>
        </div></div></div>
      </div>
    </div></div></div>
    <div class="slider-pagination"><div class="desc">共2张</div></div>
  </div></div>
  <div class="setting-container"><div class="setting-container-new setting-panel">
    <div class="header-bar"><div class="tabs">
      <div class="tab active">选择模板</div><div class="tab">封面设置</div>
    </div></div>
    <div class="tab-panel">${TEMPLATES}</div>
  </div></div>
</div><div class="footer-new"><button type="button" class="custom-button submit">下一步</button></div></div>`
