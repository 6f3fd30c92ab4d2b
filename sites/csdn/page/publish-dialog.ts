/*
 * Shows the dialog between writing and publishing, where tags and a creation declaration are
 * chosen. The tag picker hands back a live set and the declaration a function, so both are
 * consulted only when the publish button reads the writing. The result is the caller's writing
 * with these choices added.
 */
import { hasVariant, publishesOnClick, type Publishing } from '../../kit/page/editor-kit.ts'
import { CLOSE_SIGN, offerChoices, openDialog, part } from '../../kit/page/widgets.ts'

const AI_DECLARATION = '部分内容由AI辅助生成'
const DECLARATIONS = ['无声明', AI_DECLARATION, '内容来源网络', '个人观点，仅供参考']
const TAGS: Record<string, string[]> = {
  推荐: ['经验分享', '生活', '大数据'],
  软件工程: ['需求分析', '设计规范'],
  学习和成长: ['笔记', '学习方法'],
}
const TAG = '<span class="el-tag"></span>'

const DIALOG = `<div role="dialog" class="modal__publish-article">${CLOSE_SIGN}
  <h2>发布设置</h2>
  <div class="field form-tag-box required">
    <span>文章标签</span>
    <span class="mark_selection_title_el_tag"></span>
    <button class="tag__btn-tag">添加文章标签</button>
    <div class="mark_selection_box" hidden>
      <ul class="mark_add_tag_left"></ul>
      <div class="mark_add_tag_right"></div>
      <button class="modal__close-button" aria-label="关闭">×</button>
    </div>
  </div>
  <div class="field creation-statement-row">
    <span>创作声明</span>
    <div class="select el-select">
      <div class="el-input"><input class="wide" readonly value="无声明"></div>
      <ul class="menu el-select-dropdown" hidden></ul>
    </div>
  </div>
  <footer class="publish-article-modal__footer">
    <button data-cancel>取消</button><button class="primary">发布文章</button>
  </footer>
</div>`

/** Asks for tags and the declaration; its button is the one that publishes. */
export function openPublishDialog(publishing: Publishing): void {
  // The dialog's own class marks it as open, so a second click on the editor's button adds no
  // duplicate.
  if (document.querySelector('.modal__publish-article')) return
  const dialog = openDialog(DIALOG)
  const tags = addTagPicker(dialog)
  const declaresAI = addDeclaration(dialog)
  publishesOnClick(part(dialog, '.primary'), {
    ...publishing,
    // Copies the set into an array at the moment of reading, so tags toggled after the dialog
    // opened are included.
    read: () => ({ ...publishing.read(), declaredAI: declaresAI(), fields: { tags: [...tags] } }),
    published(url) {
      // The dialog goes first, so that it doesn't cover whatever the caller shows on success.
      dialog.remove()
      publishing.published(url)
    },
  })
}

function addTagPicker(dialog: HTMLElement): Set<string> {
  const chosen = new Set<string>()
  const picker = part(dialog, '.mark_selection_box')

  function toggle(tag: string): void {
    // delete tells whether the tag was there, so one call both removes and tests. Choosing 生活
    // twice leaves the set as it was.
    if (!chosen.delete(tag)) chosen.add(tag)
    // The chosen tags are offered with the same handler, so picking one in the field takes it out
    // again.
    offerChoices(part(dialog, '.mark_selection_title_el_tag'), TAG, [...chosen], toggle)
  }

  function showCategory(category: string): void {
    offerChoices(part(picker, '.mark_add_tag_right'), TAG, TAGS[category] ?? [], toggle)
  }

  offerChoices(part(picker, '.mark_add_tag_left'), '<li></li>', Object.keys(TAGS), showCategory)
  // In this variant the right side stays empty until a category is picked.
  if (!hasVariant('tag-category-first')) showCategory('推荐')
  part(dialog, '.tag__btn-tag').addEventListener('click', () => (picker.hidden = false))
  part(picker, '.modal__close-button').addEventListener('click', () => (picker.hidden = true))
  return chosen
}

function addDeclaration(dialog: HTMLElement): () => boolean {
  const list = part(dialog, '.el-select-dropdown')
  let declaration = ''
  part(dialog, '.el-input').addEventListener('click', () => (list.hidden = !list.hidden))
  offerChoices(list, '<li class="el-select-dropdown__item"></li>', DECLARATIONS, (text) => {
    declaration = text
    list.hidden = true
    // The field shows the choice one timer turn later, but the variable is already set, so
    // publishing in between still reads the right declaration.
    setTimeout(() => (part<HTMLInputElement>(dialog, 'input').value = text))
  })
  // Only the AI entry counts as declared. The other three, and no choice at all, give false.
  return () => declaration === AI_DECLARATION
}
