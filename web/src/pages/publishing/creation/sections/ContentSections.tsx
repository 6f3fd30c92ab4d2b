import type { MaterialPreflightReply } from '../../../../contracts/preflight/preflight.ts'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { Field, Select } from '../../../../ui/controls/Field.tsx'
import type { FullArticle } from '../../data/full-reads.ts'
import { isGenerated } from '../creation-draft.ts'
import type { FormProps } from '../creation-form.ts'
import { ImageResults } from './CheckResults.tsx'

/** What holds for the articles on every platform. */

export function AiDeclaration({
  form,
  change,
  articles,
}: FormProps & { articles: readonly FullArticle[] }) {
  const generated = articles.filter(isGenerated).length
  const areAllGenerated = generated > 0 && generated === articles.length
  return (
    <section>
      <CheckBox
        checked={form.declareAI || areAllGenerated}
        disabled={areAllGenerated}
        onChange={(event) => change({ declareAI: event.target.checked })}
      >
        <span className="text-(--text)">
          {areAllGenerated ? '所选文章由 AI 生成，将自动声明' : '声明内容由 AI 生成'}
        </span>
      </CheckBox>
      {generated > 0 && !areAllGenerated && (
        <p className="cap muted">{`其中 ${generated} 篇由 AI 生成，将自动声明；此选项用于其余文章。`}</p>
      )}
    </section>
  )
}

const POLICY_HINTS = {
  'text-only': '确认后本批省略正文配图，原稿不变；平台要求的封面和其他信息仍需核对。',
  'require-images': '按原文图片检查来源和实际文件大小；不能使用的图片会提示处理，不会自动删图。',
}

export function ImagePolicySection({
  form,
  change,
  check,
  onCheckAgain,
}: FormProps & { check?: MaterialPreflightReply; onCheckAgain: () => void }) {
  return (
    <section>
      <Field
        label="本批配图"
        hint={`${POLICY_HINTS[form.imagePolicy]}本批按这里确认的选择执行，需使用最新版客户端。`}
      >
        <Select
          value={form.imagePolicy}
          onChange={({ target }) =>
            change({ imagePolicy: target.value === 'text-only' ? 'text-only' : 'require-images' })
          }
        >
          <option value="require-images">保留正文配图</option>
          <option value="text-only">仅发文字</option>
        </Select>
      </Field>
      {check && <ImageResults check={check} onCheckAgain={onCheckAgain} />}
    </section>
  )
}
