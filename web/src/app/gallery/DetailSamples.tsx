import { useState } from 'react'
import { Card } from '../../ui/layout/Card.tsx'
import { Fact, Facts } from '../../ui/layout/Facts.tsx'
import { EngineTag } from '../../ui/layout/IdentityMark.tsx'

const QUESTIONS = ['三口之家的净水器怎么选？', '滤芯多久换一次比较合适？', '示例净水怎么样？']

const ANSWER =
  '三口之家选净水器，先看三件事：当地水质、每天用水量、后续滤芯费用。\n市政自来水一般建议选择反渗透机型，通量在 600 加仑以上，接水时不用等待；水质较好的地区，用超滤机型也能满足洗菜和洗漱。'

/** A list beside the detail of what is chosen in it. */
export function DetailSamples() {
  const [chosen, setChosen] = useState(QUESTIONS[0])
  return (
    <div className="vyr-split">
      <Card title="列表与详情 vyr-split">
        <div className="p-2">
          {QUESTIONS.map((question) => (
            <button
              key={question}
              type="button"
              className="vyr-split-item"
              aria-pressed={question === chosen}
              onClick={() => setChosen(question)}
            >
              {question}
              <small>示例净水 · 已完成</small>
            </button>
          ))}
        </div>
      </Card>
      <Card title={chosen} description="Facts, vyr-evidence, vyr-reading" padded>
        <div className="grid gap-4">
          <Facts across>
            <Fact label="品牌">示例净水</Fact>
            <Fact label="参考链接">{9}</Fact>
            <Fact label="失败次数">{0}</Fact>
            <Fact label="备注" />
          </Facts>
          <div className="vyr-evidence">
            <EngineTag name="豆包" color="#06b6d4" />
            <p className="vyr-reading py-3">{ANSWER}</p>
            <details open>
              <summary>执行记录</summary>
              <Facts>
                <Fact label="执行电脑">门店一号电脑</Fact>
                <Fact label="检索步骤">家用净水器 选购 三口之家</Fact>
              </Facts>
            </details>
            <details>
              <summary>思考与检索过程</summary>
              用户关心家庭净水器的选择。
            </details>
          </div>
        </div>
      </Card>
    </div>
  )
}
