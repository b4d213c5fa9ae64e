import type { AgentTrigger } from '../triggers/AgentTrigger.ts';
import { date, intent, phrase, regex, replyRegex } from './triggers.ts';

const NEWS = '/(?<!\\/|\\.)\\bnews\\b(?!\\/)/i';
const ADDRESS =
  '/https?:\\/\\/(www\\.)?[-a-zA-Z0-9@:%._\\+~#=]{1,256}\\.[a-zA-Z0-9()]{1,6}\\b([-a-zA-Z0-9()@:%_\\+.~#?&//=]*)/gm';
const NEWS_TRIGGERS = [...intent('news_query'), regex(NEWS), regex(ADDRESS, 'NOT')];
const SEARCH_TRIGGERS = [
  ...intent(
    'cooking_query',
    'qa_currency',
    'recommendation_movies',
    'qa_stock',
    'cooking_recipe',
    'datetime_query',
    'transport_query',
  ),
  phrase('search the web'),
];
const OTHER_LANGUAGES =
  '/busca.*en la web|cherche.*sur le web|webで.*調べて|웹에서.*찾아|poszukaj w sieci|busque na web|найди.*в интернете|tìm.*trên web|在网上搜索/i';

/** The triggers with which earlier versions of the app shipped its agents. */
export const EARLIER_TRIGGERS: Readonly<Record<string, AgentTrigger[][]>> = {
  'cnn-topstories': [NEWS_TRIGGERS],
  'create-note': [[replyRegex('/^Note Subject: (.*?)\\n^Note Content: (.*?)$/m')]],
  'ddg-websearch': [SEARCH_TRIGGERS, [...SEARCH_TRIGGERS, regex(OTHER_LANGUAGES)]],
  'detect-intent-create-note': [[...intent('lists_createoradd'), phrase('note'), date('NOT')]],
  'dice-roll': [[phrase('roll a dice', 'AND')]],
  'fox-topstories': [NEWS_TRIGGERS],
  'google-newssearch': [[regex(NEWS), regex(ADDRESS, 'NOT')]],
  'read-url': [[regex(ADDRESS)]],
  'schedule-event': [[...intent('calendar_set'), date('AND')]],
  'set-alarm': [
    [...intent('alarm_set'), phrase('remind me'), regex('/\\bset\\b.*\\balarm\\b/i'), date('AND')],
    [
      ...intent('alarm_set'),
      regex('/\\bremind me\\b(?!,? (?:who|what|which|where|why|how)\\b)/i'),
      regex('/\\bset\\b.*\\balarm\\b|\\balarm (for|at)\\b|\\bwake me\\b/i'),
      date('AND'),
    ],
  ],
  'send-sms': [[regex('/\\bsend((?:\\s+[a-zA-Z]+)*\\s+)(sms|message|text)\\b/i')]],
  'send-email': [[regex('/\\bsend((?:\\s+[a-zA-Z]+)*\\s+)email\\b/i')]],
  'set-timer': [
    [regex('/\\bset\\b.*\\btimer\\b/i'), date('AND')],
    [regex('/\\b(set|start)\\b.*\\btimer\\b|^\\W*timer\\b/i'), date('AND')],
  ],
};
