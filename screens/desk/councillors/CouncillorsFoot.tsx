import type { ReactElement } from 'react';
import { BackAskingFirst, Button, Notice, OutcomeSaid, useStore } from '../../kit/index.ts';
import { areKeyTermsChanged, type CouncillorsController, isRosterChanged } from './councillors.ts';

export type CouncillorsFootProps = {
  controller: CouncillorsController;
  areKeyTermsOpen: boolean;
  onBack: () => void;
};

/**
 * Saves what is on the open tab, and says beside the button how any change went, so that nothing
 * above moves.
 */
export function CouncillorsFoot(props: CouncillorsFootProps): ReactElement {
  const { controller, areKeyTermsOpen, onBack } = props;
  const { roster, keyTerms, working, outcome } = useStore(controller);
  const own = roster.read === 'loaded' ? roster.value.own : [];
  const lacksAName = !areKeyTermsOpen && own.some(({ name }) => name.trim() === '');
  return (
    <>
      {areKeyTermsOpen ? (
        <Save
          what="key terms"
          isSaving={working === 'keyTerms'}
          isDisabled={
            working !== null || keyTerms.read !== 'loaded' || !areKeyTermsChanged(keyTerms.value)
          }
          onSave={controller.saveKeyTerms}
        />
      ) : (
        <Save
          what="councillors"
          isSaving={working === 'councillors'}
          isDisabled={
            working !== null ||
            lacksAName ||
            roster.read !== 'loaded' ||
            !isRosterChanged(roster.value)
          }
          onSave={controller.saveOwn}
        />
      )}
      <BackAskingFirst isDisabled={working !== null} onBack={onBack} />
      {lacksAName && (
        <Notice gravity="warning">Give each row a name, or remove it, before saving.</Notice>
      )}
      {outcome && <OutcomeSaid outcome={outcome} isHidden={lacksAName} />}
    </>
  );
}

function Save(props: {
  what: string;
  isSaving: boolean;
  isDisabled: boolean;
  onSave: () => void;
}): ReactElement {
  const { what, isSaving, isDisabled, onSave } = props;
  return (
    <Button
      variant="primary"
      isPending={isSaving}
      isDisabled={isDisabled && !isSaving}
      onPress={onSave}
    >
      {isSaving ? 'Saving…' : `Save ${what}`}
    </Button>
  );
}
