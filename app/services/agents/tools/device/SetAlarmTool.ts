import { phone } from '../../../../../phone/ports/phone.ts';
import { VEYRA_EVENTS_NOTIF_CHANNEL } from '../../../../config/channels.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { alarmCard, scheduledCard, whatIsScheduled } from '../../../notifications/alarms.ts';
import { askForTime, isReminder } from '../../../utils/tagger/askTagger.ts';
import { truncate } from '../../../utils/text.ts';
import { promisedTimes } from '../../wishes/promisesUnset.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';
import { wordsOfWish } from '../wordsOfWish.ts';
import { justSet } from './justSet.ts';
import { requireExactAlarms } from './requireExactAlarms.ts';
import { unquoted } from './unquoted.ts';

const HOUR = 3_600_000;
const HIGH = 4;
const NO_TIME = 'No alarm was set, as nobody has said when it shall ring. {{char}} should ask {{user}} for the time.';
const RINGS_ONCE =
  'The alarm is set, but it rings only once. {{char}} should tell {{user}} so, and that an event in the calendar can repeat.';
/** English, the languages of the interface, and German. */
const OFTEN = new RegExp(
  [
    `(?<!\\p{L})(?:${[
      'every|each|daily|weekly|weekdays|(?:mon|tues|wednes|thurs|fri|satur|sun)days',
      'cada|todos los|todas las|a diario|diariamente|entre semana|los (?:lunes|martes|miércoles|jueves|viernes|sábados|domingos)',
      'tous les|toutes les|chaque|en semaine',
      'todos os|todas as|às (?:segundas|terças|quartas|quintas|sextas)',
      'co(?:dziennie| dzień| rano| tydzień)|każd\\p{L}+|w dni \\p{L}+|(?:poniedziałki|wtorki|środy|czwartki|piątki|soboty|niedziele)',
      'jede[nrsm]?|täglich|wöchentlich|werktags|(?:mon|diens|donners|frei|sams|sonn)tags|mittwochs',
    ].join('|')})(?!\\p{L})`,
    'кажд|ежедневно|по (?:будням|выходным|\\p{L}+(?:ник|г|ед|ниц|бот|нь|есень)ам)',
    'mỗi|h[àằ]ng (?:ngày|tuần|sáng|tối|đêm)|nào cũng|每天|每周|每晚|每早|毎|平日|매일|매주|평일',
  ].join('|'),
  'iu',
);

/** In characters. */
const LONGEST_NAME = 80;

/** If the model has given none, a reminder must still say of what. */
const nameFor = async (words: string): Promise<string> =>
  (await isReminder(words)) ? truncate(words, LONGEST_NAME) : t('Alarm');

export class SetAlarmTool extends Tool {
  protected readonly errorPrefix = 'SetAlarmTool';
  override readonly hasLastingEffect = true;

  protected async run({ parameters, previous, trigger, context, progress }: ToolStep): Promise<ToolResult> {
    progress(t('Creating new alarm...'));
    const words = wordsOfWish(trigger, context);
    const title = unquoted(textOf(parameters.name)) || (await nameFor(words));
    const { dateTime, isTimeAsked } = trigger;
    // "My exam is at 9." "I'll wake you at 7!" Nobody has asked for it, so the model says when.
    const isOwnIdea = trigger.words === undefined;
    const [promised] = isOwnIdea ? await promisedTimes(textOf(previous.output)) : [];
    const found =
      dateTime ?? (isTimeAsked ? null : (promised ?? (await askForTime(words)) ?? (await askForTime(title))));
    const now = Date.now();
    if (!found || found.isWholeDay || found.start.getTime() < now - HOUR)
      return { output: NO_TIME, isUnfinished: true };
    // The time may have passed while the model wrote its call.
    const at = Math.max(found.start.getTime(), now);
    // "Yes, 7 please", when it is set: the model calls for it again. Or the user asks again: "Wake me at 7!!"
    const set = (await whatIsScheduled()).find((one) => one.at === at && (isOwnIdea || one.notice.title === title));
    const same = justSet(context, at) ?? (set && scheduledCard(set));
    if (same) {
      progress(same.title, [same]);
      return { output: '' };
    }
    await requireExactAlarms();
    context.abortSignal?.throwIfAborted();
    const id = await phone.notices.schedule(
      {
        title,
        channelId: VEYRA_EVENTS_NOTIF_CHANNEL,
        category: 'alarm',
        importance: HIGH,
        pressAction: 'default',
      },
      { at },
    );
    const card = alarmCard(id, title, at);
    const isOften = OFTEN.test(words);
    const note = isOften ? `${t('Rings once.')} ${card.note}` : card.note;
    progress(t('Created alarm: {{name}}, {{time}}', { name: title, time: card.snippet }), [
      { ...card, note, icon: this.icon },
    ]);
    return { output: isOften ? RINGS_ONCE : '' };
  }
}
