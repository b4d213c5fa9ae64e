import { inTurn } from '../../../../phone/ports/inTurn.ts';
import { phone } from '../../../../phone/ports/phone.ts';

/**
 * Addresses of MCP servers that the user has typed. They may be in the home network. "ID HOST" stands for a host there that
 * the user has allowed to an imported agent.
 */
export const OWN_SERVERS = 'own-mcp-servers';

export async function isOwnServer(url: string): Promise<boolean> {
  return (await readOwnServers()).includes(url);
}

export function rememberOwnServer(url: string): Promise<void> {
  return inTurn(OWN_SERVERS, async () => {
    const known = await readOwnServers();
    if (!known.includes(url)) await phone.store.set(OWN_SERVERS, JSON.stringify([...known, url]));
  });
}

async function readOwnServers(): Promise<string[]> {
  return JSON.parse((await phone.store.get(OWN_SERVERS)) ?? '[]');
}
