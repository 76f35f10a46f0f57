import { parseMessage } from '@/domain/assistant/reply-grammar'
import { speakableText } from '@/domain/assistant/speakable-text'
import { bench } from '@/scripts/bench'

const CHAPTER = `## Kedron\n\n*In progress* – 10 of 31 steps are built.\n\n| Next | From |\n| --- | --- |\n| Roof | 15 Dec |\n
<phone-card kind="project" ids="0000000a-0000-4000-8000-000000000001" /><tool-call id="1" name="read_job" />\n\n`

const reply = () => CHAPTER.repeat(Math.ceil(100_000 / CHAPTER.length))

bench('read a reply of 100,000 characters', reply, (text) => parseMessage(text, true))
bench('make a reply of 100,000 characters speakable', reply, speakableText)
