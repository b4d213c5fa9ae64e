export interface ReleaseStep {
  from: string;
  to: string;
  /** The cached data of the previous release must be deleted. */
  clearsCaches?: boolean;
  /** Plain text for the user. */
  notes?: string;
}

/** The changes of each release. Every release must have an entry, and the last one is the current release. */
export const RELEASES: ReleaseStep[] = [
  {
    from: '6.0.0-direct',
    to: '6.0.1-direct',
    clearsCaches: true,
    notes: `- Models that are kept in memory load faster the second time
- Long replies no longer stop in the middle of a sentence

`,
  },
  {
    from: '6.0.1-direct',
    to: '6.0.2-direct',
    clearsCaches: true,
    notes: `- Chats continue where they were left after a restart
- Pictures of characters load without a flicker

`,
  },
  {
    from: '6.0.2-direct',
    to: '6.0.3-direct',
    clearsCaches: true,
    notes: `- Downloads go on after the connection was lost
- The history shows the latest message of each chat

`,
  },
  {
    from: '6.0.3-direct',
    to: '6.1.0-direct',
    clearsCaches: true,
    notes: `New features
- Mini-apps: add only the features that you want
- Several engines, each for the characters you choose

Improvements
- Chats open at once, however long they are
- Settings explain what they do

`,
  },
  { from: '6.1.0-direct', to: '6.1.1-direct' },
  {
    from: '6.1.1-direct',
    to: '6.1.2-direct',
    notes: `- Messages can be edited while the keyboard is open

`,
  },
  {
    from: '6.1.2-direct',
    to: '6.1.3-direct',
    notes: `- Endpoints show which models they offer

`,
  },
  {
    from: '6.1.3-direct',
    to: '6.1.4-direct',
    notes: `- Unsent text stays with its character

`,
  },
  {
    from: '6.1.4-direct',
    to: '6.1.5-direct',
    notes: `- The screen stays awake while a model loads

`,
  },
  {
    from: '6.1.5-direct',
    to: '6.1.6-direct',
    notes: `- Code in replies can be copied with one tap

`,
  },
  {
    from: '6.1.6-direct',
    to: '6.2.0-direct',
    notes: `New features
- Replies show how the model came to them
- Quick prompts for text from other apps

Fixes
- Tables scroll sideways instead of running off the screen

`,
  },
  {
    from: '6.2.0-direct',
    to: '6.3.0-direct',
    notes: `New features
- Personas: be somebody else for each engine
- Sampler presets with names of your own

Improvements
- Searching the history is faster

`,
  },
  {
    from: '6.3.0-direct',
    to: '6.4.0-direct',
    notes: `Characters now remember more of what you tell them, and you decide how much of it comes back in a chat.

Everything they remember stays on your device. It moves to a new phone with your backup.

`,
  },
  {
    from: '6.4.0-direct',
    to: '6.4.1-direct',
    notes: `- Regenerating a reply keeps its earlier versions

`,
  },
  {
    from: '6.4.1-direct',
    to: '6.5.0-direct',
    notes: `New features
- Your own wallpaper and text colours in chats
- Chats can be exported and read back in

Improvements
- The mini-app grid can be sorted by dragging

`,
  },
  {
    from: '6.5.0-direct',
    to: '6.5.1-direct',
    notes: `- Notices open the chat that they belong to

`,
  },
  {
    from: '6.5.1-direct',
    to: '6.6.0-direct',
    notes: `New features
- Pictures can go with a message
- The assistant answers over other apps

Fixes
- A failed download says why

`,
  },
  {
    from: '6.6.0-direct',
    to: '6.6.1-direct',
    notes: `- Maths is easier to read

`,
  },
  {
    from: '6.6.1-direct',
    to: '6.7.0-direct',
    notes: `New features
- Backups hold engines, settings and wallpaper, too
- Diagnostics find out what is wrong, and mend what they can

Improvements
- A restore that was cut off is finished at the next start

`,
  },
  {
    from: '6.7.0-direct',
    to: '6.7.1-direct',
    notes: `- Changed preferences work at once, also in an open chat

`,
  },
];
