import { phone } from '../../../phone/ports/phone.ts';

export const SIGN_IN_FIRST = 'Veyra Cloud requires you to login first. Please login via the Veyra Cloud App in Veyra.';
const UNAUTHORISED = 401;

/** A server's answer to a request that it doesn't carry out. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Throws if nobody is signed in. Doesn't ask the sign-in service. */
export async function requireAccount(): Promise<void> {
  if (!(await phone.signIn.hasValidCredentials())) throw new Error(SIGN_IN_FIRST);
}

/**
 * Sends a request to Veyra Cloud for the user who is signed in at this moment. When the cloud no longer takes the token,
 * it is renewed once and the request repeated.
 */
export async function withAccount<Answer>(
  request: (accessToken: string) => Promise<Answer>,
  signInFirst = SIGN_IN_FIRST,
): Promise<Answer> {
  const currentToken = async (refused?: string) => {
    const credentials = await phone.signIn.getCredentials(refused);
    if (!credentials) throw new Error(signInFirst);
    return credentials.accessToken;
  };
  const token = await currentToken();
  try {
    return await request(token);
  } catch (error) {
    if (!(error instanceof Refusal) || error.status !== UNAUTHORISED) throw error;
    const renewed = await currentToken(token);
    if (renewed === token) throw error;
    return request(renewed);
  }
}
