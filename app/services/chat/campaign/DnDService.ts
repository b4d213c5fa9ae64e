/*
 * Turns the campaign folders on the device into `Campaign` objects. A folder passes through
 * `readCampaign`, which picks its file, and `parseCampaign`, which replaces missing or mistyped
 * fields with defaults.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../../config/folders.ts';
import { isRecord } from '../../utils/values.ts';
import type { Campaign } from './Campaign.ts';

const FOLDER = `${APP_DATA_PATH}/dnd`;

/** Reads campaigns: a folder for each, with one JSON file. */
export class DnDService {
  /** Leaves out those that can't be read. */
  static async loadAllCampaigns(): Promise<Campaign[]> {
    if (!(await phone.files.exists(FOLDER))) return [];
    const folders = (await phone.files.list(FOLDER)).filter(({ isFolder }) => isFolder);
    // The catch belongs to each folder, because one rejection would make `Promise.all` fail for
    // the whole list.
    const campaigns = await Promise.all(
      folders.map(({ path }) =>
        readCampaign(path).catch((error) => {
          console.warn(`The campaign in ${path} was not read:`, error);
          return null;
        }),
      ),
    );
    return campaigns.filter((campaign) => campaign !== null);
  }
}

async function readCampaign(folder: string): Promise<Campaign | null> {
  // The first match in listing order is taken. Without one the result is null, which is filtered
  // out with no warning.
  const file = (await phone.files.list(folder)).find(({ isFile, name }) => isFile && name.endsWith('.json'));
  return file ? parseCampaign(await phone.files.readText(file.path)) : null;
}

function parseCampaign(json: string): Campaign {
  const campaign: unknown = JSON.parse(json);
  if (!isRecord(campaign)) throw new Error('This is no campaign.');
  // Dropping an entry moves the later ones up, and the first player is the user's character.
  const characters = Array.isArray(campaign.characters) ? campaign.characters.filter(isRecord) : [];
  return {
    id: textOr(crypto.randomUUID(), campaign.id),
    description: textOr('', campaign.description),
    name: textOr('Unnamed Campaign', campaign.name),
    firstMessage: textOr('', campaign.first_message),
    dmInstructions: '',
    players: characters.map(({ name, description }) => ({
      name: textOr('Unknown Character', name),
      description: textOr('', description),
      imageFile: '',
    })),
    bgImageFile: '',
  };
}

/**
 * An empty text counts as missing too: a name of '' or 5 becomes 'Unnamed Campaign'.
 */
const textOr = (missing: string, value: unknown): string => (typeof value === 'string' && value ? value : missing);
