import { tidyAnswerText } from './answer-text.ts'

/** An engine's whole answer, in paragraphs. A long one scrolls. */
export function AnswerText({ text }: { text: string }) {
  return (
    <div className="max-h-120 overflow-y-auto">
      <div className="vyr-reading space-y-2">
        {tidyAnswerText(text)
          .split(/\n{2,}/u)
          .map((paragraph, index) => (
            <p key={index}>{paragraph}</p>
          ))}
      </div>
    </div>
  )
}
