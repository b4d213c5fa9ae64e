/*
 * Shows the cloud account in one of several forms: a notice when no cloud address is configured, a
 * spinner until the account is ready, then either the login or the signed-in view. One
 * `CloudAccount` is created per mounted screen and passed down, and the parts read its store, so a
 * change in the account redraws them. Login and logout both end by replacing the screen, which
 * starts over with a new account object. The signed-in view also opens the sheet that selects a
 * model.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { SUPPORT_EMAIL, VEYRA_API_URL, VEYRA_WEBSITE_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { VEYRA_CLOUD_APP } from '../../models/apps/VEYRA_APPS.ts';
import type { CloudModel } from '../../models/cloudModels.ts';
import { CloudAccount } from '../../services/cloud/CloudAccount.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { shownAddress } from '../../services/utils/paths.ts';
import { VeyraCloudBottomSheet } from './VeyraCloudBottomSheet.tsx';

/** The user's Veyra Cloud account and its selected model. */
export default function VeyraCloudScreen({ navigation }: ScreenProps<'VeyraCloudScreen'>) {
  // The initialiser keeps the same account across renders. A new one comes with a new mount, which
  // `openAnew` brings about.
  const [account] = useState(() => new CloudAccount());
  const { isReady, user } = useStore(account.state);
  // The return value goes to React as the effect's cleanup, so the arrow must keep returning it.
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  useEffect(() => {
    // Without an address there is nothing to initialise. The screen then shows the notice and
    // never reaches the spinner, which would otherwise wait for `isReady`.
    if (VEYRA_API_URL) account.init();
  }, [account]);
  // Replacing the route mounts the screen afresh, so `init` runs again on a new account. It also
  // leaves no old entry of this screen to go back to.
  const openAnew = () => navigation.replace('VeyraCloudScreen');

  // `user` is tested before `isReady`, so a known user is shown at once. The login appears when
  // the account is ready and has no user, which keeps it from flashing up while the account is
  // still loading.
  return (
    <Screen picture={VEYRA_CLOUD_APP.thumbnail} focus="80%" cover={0.7}>
      <Header
        title={t('Veyra Cloud')}
        text={t('Get responses instantly from Veyra Cloud AI')}
        onBack={goBackOrHome(navigation)}
      />
      {VEYRA_API_URL ? (
        <Body>
          <View style={styles.notes}>
            <Hint>
              {t(
                'If you just want to chat with your characters, without worrying about running models on your phone, you can use Veyra Cloud.',
              )}
            </Hint>
            <Hint tone="warning">
              {t('If you want to turn off Cloud features (and use local AI), please update your Inference Settings.')}
            </Hint>
          </View>
          {user ? (
            <SignedIn account={account} onSignedOut={openAnew} />
          ) : isReady ? (
            <SignedOut account={account} onSignedIn={openAnew} />
          ) : (
            <Spinner />
          )}
        </Body>
      ) : (
        <EmptyState icon="ph:cloud-slash">
          {t('No cloud is set up. Your characters answer from this device, or from an endpoint of your own.')}
        </EmptyState>
      )}
    </Screen>
  );
}

/**
 * Runs the login and tells the screen when it succeeded. The legal note needs the website address,
 * since both of its links are built from it.
 */
function SignedOut({ account, onSignedIn }: { account: CloudAccount; onSignedIn: () => void }) {
  const [isBusy, setBusy] = useState(false);
  const signIn = async () => {
    setBusy(true);
    // A falsy result leaves the user here with the button usable again, ready for another try.
    const isSignedIn = await account.onLogin();
    // Reset before `onSignedIn`, because that call replaces the screen this component belongs to.
    setBusy(false);
    if (isSignedIn) onSignedIn();
  };
  return (
    <View style={styles.notes}>
      <Button busy={isBusy} onPress={signIn}>
        {t('Login')}
      </Button>
      {VEYRA_WEBSITE_URL ? (
        <Text as="note" style={onPicture}>
          {t('By logging in to Veyra Cloud, you agree to the')}{' '}
          <WebLink path="/terms-and-conditions">{t('terms of service')}</WebLink> {t('and')}{' '}
          <WebLink path="/privacy">{t('privacy policy')}</WebLink>
        </Text>
      ) : null}
    </View>
  );
}

/**
 * The path is appended to the website address as it is, so it has to bring its own leading slash.
 * Used only where that address is set.
 */
const WebLink = ({ path, children }: { path: string; children: string }) => (
  <Text as="note" role="link" style={styles.link} onPress={() => void openAddress(VEYRA_WEBSITE_URL + path)}>
    {children}
  </Text>
);

/**
 * Reads the same store as the screen, so a newly selected model shows up without passing props.
 * The screen mounts it with a user, yet the fields are read with `?.`, so a render without one
 * leaves blanks instead of throwing.
 */
function SignedIn({ account, onSignedOut }: { account: CloudAccount; onSignedOut: () => void }) {
  const { user, settings, usage } = useStore(account.state);
  // The sheet is mounted just while this is true, so each opening loads the models anew.
  const [isChoosing, setChoosing] = useState(false);
  const isCloud = settings.type === 'veyra-cloud';
  // With the cloud in use, a null or undefined `apiModel` stands for the recommended model. With
  // other engines the card shows a sentence in place of a model name and is not marked as chosen.
  const model = isCloud
    ? (settings.apiModel ?? 'Veyra Cloud Recommended')
    : t("You don't have a Veyra Cloud model selected yet!");
  // The sheet does not close itself, so this closes it as well as storing the choice. The card
  // then changes through `settings` in the store.
  const select = (chosen: CloudModel) => {
    setChoosing(false);
    account.selectModel(chosen);
  };
  // The usage section is left out for 0 as well as for a missing value. The sheet marks the row
  // whose id equals `settings.modelPath`, the same value the card shows as its detail.
  return (
    <>
      <View style={styles.account}>
        <Portrait source={user?.picture} name={user?.name ?? ''} size={50} />
        <View style={styles.words}>
          <Text as="label">{user?.name}</Text>
          <Text as="note">{user?.email}</Text>
          <Text as="small" style={styles.good}>
            {t('Logged in!')}
          </Text>
        </View>
        <IconButton
          icon="ph:sign-out"
          label={t('Sign out')}
          hasBackground
          onPress={async () => {
            // Has to finish before the screen is replaced. Otherwise the new account would start
            // its `init` while the logout is still running.
            await account.logout();
            onSignedOut();
          }}
        />
      </View>
      {usage ? (
        <Section title={t('Usage')}>
          <Text style={onPicture}>{`  • ${usage} ${t('image generations used this month')}`}</Text>
        </Section>
      ) : null}
      <Section title={t('Select a Model')}>
        <Card
          lead={<AppIcon source={VEYRA_CLOUD_APP.icon} size={44} />}
          title={model}
          detail={shownAddress(settings.modelPath)}
          chosen={isCloud}
          opens
          onPress={() => setChoosing(true)}
        />
      </Section>
      {SUPPORT_EMAIL ? (
        <Text as="note" style={onPicture}>
          {t('If you like to delete your Veyra Cloud account, please email us here:')}{' '}
          <Text as="note" role="link" style={styles.link} onPress={() => account.handleRequestDeleteAccount()}>
            {t('request to delete account')}
          </Text>
        </Text>
      ) : null}
      {isChoosing ? (
        <VeyraCloudBottomSheet
          selectedModelId={settings.modelPath}
          onSelectModel={select}
          onClose={() => setChoosing(false)}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  notes: { gap: space.m },
  account: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  words: { flex: 1 },
  good: { color: colour.good },
  link: { color: colour.link, textDecorationLine: 'underline' },
});
