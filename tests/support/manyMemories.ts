/*
 * Makes memories from word lists and a seeded row of numbers, so equal arguments give equal
 * memories. Each group of perDay memories shares a session and a set of topics, from which the
 * edges of its graphs are drawn. An added or removed draw changes everything after it.
 */
import type { Memory } from '../../app/services/database/DBMemoryService.ts';

const DAY = 86_400_000;
const PEOPLE = [
  'Mara',
  'Luca',
  'Isabella',
  'Noor',
  'Tomás',
  'Yuki',
  'Ewa',
  'Grandpa Ole',
  'Dr Lindqvist',
  'Pepe the cat',
];
const VERBS = 'likes,remembers,visited,worries about,promised,wrote to,is proud of,forgot,dreams of,repaired'.split(
  ',',
);
const QUALITIES =
  'old,blue,small,lost,quiet,borrowed,golden,broken,secret,first,winter,wooden,paper,stone,green,silver'.split(',');
const THINGS =
  'piano,lighthouse,letter,garden,bicycle,bakery,photograph,boat,lantern,violin,coat,map,bridge,song,kitchen'.split(
    ',',
  );

/** Conversations with one character over many days, with a few topics each. Always the same. */
export function manyMemories(characterId: string, count: number, { perDay = 8, edges = 9, until = 0 } = {}): Memory[] {
  // The count is also the seed, so a longer list doesn't begin with the memories of a shorter one.
  const random = chance(count);
  const pick = (list: string[]) => list[Math.floor(random() * list.length)] ?? '';
  let topics: string[] = [];
  return Array.from({ length: count }, (_, i) => {
    if (i % perDay === 0) {
      topics = Array.from({ length: perDay * edges }, () => `the ${pick(QUALITIES)} ${pick(THINGS)}`);
      topics.push(pick(PEOPLE), pick(PEOPLE));
    }
    // The last topic is a person and is the subject of about half of the edges.
    const graph = Array.from({ length: edges }, () => ({
      subject: random() < 0.5 ? (topics.at(-1) ?? '') : pick(topics),
      relationship: pick(VERBS),
      object: pick(topics),
    }));
    // Only the first two edges become text; the graph keeps all.
    const said = graph.slice(0, 2).map(({ subject, relationship, object }) => `${subject} ${relationship} ${object}.`);
    const time = until - Math.floor((count - i) / perDay) * 4 * DAY - (perDay - (i % perDay)) * 1000;
    return {
      id: 0,
      sessionId: `@ch_${characterId}-${Math.floor(i / perDay)}`,
      minTimestamp: time,
      maxTimestamp: time,
      summary: said.join(' '),
      knowledgeGraphJSON: JSON.stringify(graph),
      characterId,
      frequency: 0,
      rawText: `User: ${said.join('\nUser: ')}`,
      rawTextEmbeddingsCreated: false,
      summaryEmbeddingsCreated: false,
    };
  });
}

/** Random numbers with a fixed seed. */
function chance(seed: number): () => number {
  // The state stays below the divisor, so results are below 1 and a picked place is inside its
  // list. Seed 1 gives 0.514 first, which picks place 8 of 16 qualities, "secret".
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}
