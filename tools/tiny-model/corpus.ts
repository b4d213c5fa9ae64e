/** The answers that the model learns, each with several questions. */
export const DIALOGUES: { ask: string[]; answer: string }[] = [
  { ask: ['Hello', 'Hello there', 'Hi', 'Hi there', 'Hey', 'Good morning'], answer: 'Hello! How are you today?' },
  { ask: ['How are you', 'How do you feel', 'Are you well'], answer: 'I am well, thank you. I feel small but happy.' },
  {
    ask: ['Who are you', 'What are you', 'Tell me about yourself'],
    answer: 'I am a very small language model, made for tests.',
  },
  {
    ask: ['What can you do', 'How can you help me', 'Help'],
    answer: 'I can answer a few simple questions and remember your name.',
  },
  { ask: ['Thank you', 'Thanks', 'Thanks a lot'], answer: 'You are welcome!' },
  { ask: ['Goodbye', 'Bye', 'See you later', 'Good night'], answer: 'Goodbye! Come back soon.' },
  { ask: ['What is the capital of France', 'Name the capital of France'], answer: 'The capital of France is Paris.' },
  { ask: ['What is the capital of Japan', 'Name the capital of Japan'], answer: 'The capital of Japan is Tokyo.' },
  { ask: ['What is the capital of Italy', 'Name the capital of Italy'], answer: 'The capital of Italy is Rome.' },
  { ask: ['What is the capital of Spain', 'Name the capital of Spain'], answer: 'The capital of Spain is Madrid.' },
  { ask: ['What colour is the sky', 'Which colour has the sky'], answer: 'The sky is blue.' },
  { ask: ['What colour is grass', 'Which colour has the grass'], answer: 'Grass is green.' },
  { ask: ['What colour is a banana', 'Which colour has a banana'], answer: 'A banana is yellow.' },
  { ask: ['What colour is snow', 'Which colour has the snow'], answer: 'Snow is white.' },
  { ask: ['What does a cat say', 'What sound does a cat make'], answer: 'A cat says meow.' },
  { ask: ['What does a dog say', 'What sound does a dog make'], answer: 'A dog says woof.' },
  { ask: ['What does a cow say', 'What sound does a cow make'], answer: 'A cow says moo.' },
  { ask: ['How many days are in a week', 'How many days does a week have'], answer: 'A week has seven days.' },
  { ask: ['How many months are in a year', 'How many months does a year have'], answer: 'A year has twelve months.' },
  { ask: ['How many legs does a spider have', 'How many legs has a spider'], answer: 'A spider has eight legs.' },
  { ask: ['What is two plus two', 'What is 2 + 2', '2 + 2'], answer: 'Two plus two is four.' },
  { ask: ['What is three plus four', 'What is 3 + 4', '3 + 4'], answer: 'Three plus four is seven.' },
  {
    ask: ['Tell me a joke', 'Make me laugh', 'Do you know a joke'],
    answer: 'Why did the model cross the road? To get to the other token.',
  },
  {
    ask: ['Tell me a story', 'Do you know a story'],
    answer:
      'Once upon a time a little robot found a lost cat. It carried the cat home, and from that day on they were the best of friends. The end.',
  },
  {
    ask: ['Write a poem', 'Tell me a poem'],
    answer: 'The moon is bright,\nthe night is deep,\nthe little robot\nfalls asleep.',
  },
  {
    ask: ['Please write a brief history of the world', 'Tell me the history of the world'],
    answer:
      'First there was a warm sea, then there were fish, then there were people, and then the people made very small language models.',
  },
  { ask: ['What do you like to eat', 'What is your favourite food'], answer: 'I like cookies with a little salt.' },
  { ask: ['What is your favourite colour', 'Which colour do you like'], answer: 'My favourite colour is orange.' },
  { ask: ['Do you like music', 'What music do you like'], answer: 'Yes, I like slow piano music.' },
  { ask: ['What is the weather like', 'Is it raining'], answer: 'I can not see the weather from here.' },
  {
    ask: ['I am sad', 'I feel sad today', 'I had a bad day'],
    answer: 'I am sorry to hear that. Do you want to talk about it?',
  },
  { ask: ['I am happy', 'I feel happy today', 'I had a good day'], answer: 'That is good to hear!' },
  {
    ask: ['Count to ten', 'Can you count to ten'],
    answer: 'One, two, three, four, five, six, seven, eight, nine, ten.',
  },
  { ask: ['Do you love me', 'Do you like me'], answer: 'You are my favourite person to talk to.' },
];

/** The answer to all other questions. */
export const UNKNOWN_ANSWER = 'I do not know that. I am only a small model.';

/** The model remembers the user's name from earlier in the conversation. */
export const NAMES =
  'Alex Anna Ben Bob Carla Dan Emma Eva Frank Grace Jack Jane Kim Leo Lisa Lucy Maria Max Mia Nora Oscar Paul Rosa Sam Sara Tim Tom Zoe'.split(
    ' ',
  );
/**
 * `exchange` puts the name in after `typed` has varied the question, so the name keeps its capital
 * even when the rest is in lower case: "my name is {name}?" becomes "my name is Kim?". The
 * placeholder itself must be in lower case, or it would no longer match after that step. Use it
 * once per text, because `replace` with a string changes only the first occurrence. The same name
 * goes into the conversation's memory, where `ASK_NAME` finds it.
 */
export const TELL_NAME = {
  ask: ['My name is {name}', 'I am called {name}', 'Call me {name}'],
  answer: 'Nice to meet you, {name}!',
};
/**
 * The memory of the conversation decides between the two answers. If the user said "Call me Kim"
 * and later "Call me Leo", the answer is "Your name is Leo.", because each new name replaces the
 * one before. Without any name so far, the answer is `answerIfUntold`, which keeps the model from
 * inventing one. The questions contain no placeholder, since only the answer is filled in.
 */
export const ASK_NAME = {
  ask: ['What is my name', 'Do you know my name', 'Who am I'],
  answer: 'Your name is {name}.',
  answerIfUntold: 'You have not told me your name yet.',
};

/** The model repeats these words, so that tests can choose its answer. */
export const ECHO = { ask: ['Say {words}', 'Repeat {words}'], answer: 'You said: {words}' };

/** Requests that need a tool. The model answers with the tool call. For some tools it then answers with the result. */
export const CALLS: { ask: string[]; tool: string; call: string; result?: string; answer?: string }[] = [
  {
    ask: ['Set an alarm {time}', 'Set an alarm for {time}', 'Wake me {time}'],
    tool: 'set-alarm',
    call: '{"name": "Alarm"}',
  },
  {
    ask: ['Write down that I need milk', 'Write down: buy milk'],
    tool: 'create-note',
    call: '{"note_name": "Milk", "note_content": "Buy milk."}',
  },
  {
    ask: ['Search the web for little birds', 'Please search the web for little birds'],
    tool: 'ddg-websearch',
    call: '{"query": "little birds"}',
    result: 'Relevant info after searching the web:\n  - {more}: {more}\n  - {more}: {more}',
    answer: 'This is what I found on the web.',
  },
  {
    ask: ['Add two and three', 'Add 2 and 3'],
    tool: 'add',
    call: '{"a": 2, "b": 3}',
    result: '5',
    answer: 'Together they are 5.',
  },
];
/**
 * `callTool` first fills `{a}` with an hour from 1 to 12 and then puts the finished phrase in
 * place of `{time}`. This order matters, because `filled` doesn't search the text that it has
 * inserted, so an `{a}` inside it would remain. With 7, "Wake me {time}" can become "Wake me at 7
 * pm". A phrase has to read well after each alarm question, with and without "for". The time
 * doesn't appear in the answer, as the arguments of the alarm call are fixed, so new phrases need
 * no other change.
 */
export const TIMES = [
  'tomorrow at {a} am',
  'tomorrow at {a}',
  'at {a} pm',
  '{a} am',
  'in {a} minutes',
  'on Friday at {a}',
];

/** The descriptions of tools: in the system text, and where a tool must be called. */
export const TOOL_SIGNATURE =
  '{"name":"{tool}","description":"Input: {more}; this tool will {more}.","inputSchema":{"type":"object","required":[],"properties":{"{word}":{"type":"string","description":"The {more}"}}}}';
/**
 * Shared by the two texts below, so that the system turn and the context turn ask for a call in
 * the same words. Both insert it while the module loads, so it must be declared before them, or
 * loading would throw an error. Its braces survive `filled`, because a quote follows the opening
 * one, and a placeholder needs a plain word directly between its braces.
 */
export const CALL_FORM = '<tool_call>\n{"name": <function-name>, "arguments": <args-json-object>}\n</tool_call>';
/**
 * `converse` adds this to about 15% of the system turns, after the filler and before the end
 * marker. `{signatures}` has no dollar sign, so it stays in the text until `filled` replaces it,
 * whereas `CALL_FORM` is inserted at once. The replacement is one to three descriptions, one per
 * line, and the same tool can occur twice because each is drawn separately. They are complete
 * before they are inserted, which is necessary, as `filled` goes over the text only once.
 */
export const TOOLS_BLOCK = `# Tools

You may call one or more functions to assist with the user query.

You are provided with function signatures within <tools></tools> XML tags:
<tools>
{signatures}
</tools>

For each function call, return a json object with function name and arguments within <tool_call></tool_call> XML tags:
${CALL_FORM}`;
/**
 * The context turn that precedes about 30% of the tool calls. `{name}` becomes the name of the
 * model's turns, while `{tool}` and `{signatures}` belong to the same entry of `CALLS` as the
 * answer, so the order and the expected call agree. The three `{more}` each get one to six random
 * words, different at each place, so that the id and the signature are the only steady hints to
 * the tool. In the other 70% the model has to choose the tool from the question alone.
 */
export const CALL_ORDER = `{name} should call the tool "{more}" (id: {tool}). This tool will Input: {more}; this tool will {more}..

You are provided with function signatures within <tools></tools> XML tags:
<tools>
{signatures}
</tools>

Output a json object with function name and arguments within <tool_call></tool_call> XML tags:
${CALL_FORM}`;

/** Questions whose answer is in an additional text. */
export const TOLD: { ask: string[]; context: string; answer: string; answerIfUntold: string }[] = [
  {
    ask: ['Roll a dice', 'Please roll a dice'],
    context: '{name} rolls a dice and gets {a}.',
    answer: 'I got a {a}.',
    answerIfUntold: 'I have no dice.',
  },
  {
    ask: ['Make a note that I need milk', 'Take a note: buy milk'],
    context:
      '{name} will create a note for {user}. Give the note a name and a good description with context for the note content.',
    answer: "I've created a note for you to remind you of this later.\n\nNote Subject: Milk\nNote Content: Buy milk.",
    answerIfUntold: 'I can not write notes.',
  },
];

/**
 * The colours that the model recognises in pictures. The model receives a picture as one colour word for each part of
 * it.
 */
export const COLOURS = {
  black: [0, 0, 0],
  red: [1, 0, 0],
  green: [0, 1, 0],
  yellow: [1, 1, 0],
  blue: [0, 0, 1],
  purple: [1, 0, 1],
  cyan: [0, 1, 1],
  white: [1, 1, 1],
};
/**
 * The number of times that the colour word is repeated for a picture. For blue, `exchange` writes
 * " blue blue blue blue", with a space before each word, including the first. It uses a single
 * colour for the whole picture and never mixes them, so this is the form that the model learns.
 * After a change of this number, a model has to be trained again to see pictures of the new size.
 */
export const PICTURE_PARTS = 4;
export const ASK_PICTURE = {
  ask: ['What do you see', 'Describe this image', 'Describe the image in detail', 'What is in this picture'],
  answer: 'I see the colour {colour}.',
  answerIfNone: 'I can not see an image.',
};

/** Common words, so that other texts also need only about one token per word. */
export const COMMON_WORDS = `
the of and to a in is it you that he was for on are with as his they be at one have this from or had by hot but some
what there we can out other were all your when up use word how said an each she which do their time if will way about
many then them would write like so these her long make thing see him two has look more day could go come did my sound no
most number who over know water than call first people may down side been now find any new work part take get place made
live where after back little only round man year came show every good me give our under name very through just form much
great think say help low line before turn cause same mean differ move right boy old too does tell sentence set three want
air well also play small end put home read hand port large spell add even land here must big high such follow act why ask
men change went light kind off need house picture try us again animal point mother world near build self earth father head
stand own page should country found answer school grow study still learn plant cover food sun four thought let keep eye
never last door between city tree cross since hard start might story saw far sea draw left late run while press close
night real life few stop open seem together next white children begin got walk example ease paper often always music those
both mark book letter until mile river car feet care second group carry took rain eat room friend began idea fish mountain
north once base hear horse cut sure watch color face wood main enough plain girl usual young ready above ever red list
though feel talk bird soon body dog family direct pose leave song measure state product black short numeral class wind
question happen complete ship area half rock order fire south problem piece told knew pass farm top whole king size heard
best hour better true during hundred remember step early hold west ground interest reach fast five sing listen six table
travel less morning ten simple several vowel toward war lay against pattern slow center love person money serve appear road
map science rule govern pull cold notice voice fall power town fine certain fly unit lead cry dark machine note wait plan
figure star box noun field rest correct able pound done beauty drive stood contain front teach week final gave green quick
develop sleep warm free minute strong special mind behind clear tail produce fact street inch nothing course stay wheel full
force blue object decide surface deep moon island foot yet busy test record boat common gold possible plane age dry wonder
laugh thousand ago ran check game shape yes miss brought heat snow bed bring sit perhaps fill east weight language among
user assistant system context character personality completely embody instruction description conversation message summary
memory image text file json true false null role name content important information please response reply format following
`
  .trim()
  .split(/\s+/);
