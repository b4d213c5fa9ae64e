import { homeOf } from '../cloud/homeOf.ts';

/** A character that another user has published. Pictures are web addresses, or "" for none. */
export interface HubCharacter {
  id: number;
  name: string;
  description: string;
  personality: string;
  scenario: string;
  greeting: string;
  /** Separated by ",". */
  tags: string;
  notes: string;
  creator: string;
  /** "" for an original character. */
  source: string;
  downloads: number;
  imageUrl: string;
  imageBgUrl: string;
  imageChatBgUrl: string;
}

type Answer = Record<keyof HubCharacter, unknown>;

/** Checks an entry from the hub. Missing texts and values of another type become "". */
export function readHubCharacter(answer: Answer): HubCharacter {
  const text = (key: keyof HubCharacter) => (typeof answer[key] === 'string' ? answer[key] : '');
  return {
    id: Number(answer.id),
    name: text('name'),
    description: text('description'),
    personality: text('personality'),
    scenario: text('scenario'),
    greeting: text('greeting'),
    tags: text('tags'),
    notes: text('notes'),
    creator: text('creator'),
    source: text('source'),
    downloads: Number(answer.downloads) || 0,
    imageUrl: pictureAddress(text('imageUrl')),
    imageBgUrl: pictureAddress(text('imageBgUrl')),
    imageChatBgUrl: pictureAddress(text('imageChatBgUrl')),
  };
}

/** The encoded address; "" if it isn't safe. Without encryption a picture could be a request to a device at home. */
function pictureAddress(text: string): string {
  const address = URL.canParse(text) ? new URL(text).href : '';
  return address.startsWith('https:') || !homeOf(address) ? address : '';
}
