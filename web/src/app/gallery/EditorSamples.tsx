import { useState } from 'react'
import { ArticleBodyEditor } from '../../features/article-editor/ArticleBodyEditor.tsx'
import { ArticlePreviewFrame } from '../../features/previews/ArticlePreviewFrame.tsx'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { Sample } from './Sample.tsx'

const ARTICLE = `<h2>先看家里的水</h2>
<p>三口之家每天的饮用水在 <strong>6 升</strong>左右。选净水器时，先弄清三件事：</p>
<ul><li><p>自来水的硬度和余氯</p></li><li><p>厨下能留出多大的位置</p></li><li><p>滤芯一年要花多少钱</p></li></ul>
<blockquote><p>滤芯不是越贵越好，按水质更换才省钱。</p></blockquote>
<img src="/uploads/${'4'.padStart(64, '0')}.png" alt="滤芯细节">
<p style="text-align: center">图：一支用了八个月的前置滤芯</p>`

/** The article editor, and beside it what a reader will see. */
export function EditorSamples() {
  const [article, setArticle] = useState(ARTICLE)
  const [disabled, setDisabled] = useState(false)
  return (
    <>
      <Sample title="正文编辑 editor" className="wide:col-span-7">
        <ArticleBodyEditor value={article} onChange={setArticle} disabled={disabled} />
        <CheckBox checked={disabled} onChange={() => setDisabled(!disabled)}>
          只读
        </CheckBox>
      </Sample>
      <Sample title="隔离预览 preview" className="wide:col-span-5">
        <ArticlePreviewFrame content={article} frameTitle="文章正文" className="h-150 w-full" />
      </Sample>
    </>
  )
}
