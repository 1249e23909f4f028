import { type ReactElement, useId } from 'react';
import { Button, Mark, Photo, TextField, isolated, useStore } from '../../kit/index.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import { type CouncillorsController, isRosterChanged, type Roster } from './councillors.ts';
import { PhotoButton } from './PhotoButton.tsx';
import type { Councillor, OwnCouncillorRow } from './roster.ts';

export function CouncillorsTab({
  controller,
}: {
  controller: CouncillorsController;
}): ReactElement {
  const { roster } = useStore(controller);
  return (
    <>
      <h2>Councillors</h2>
      <ReadArea
        state={roster}
        loading="Getting the councillors…"
        onTryAgain={controller.readTheRoster}
      >
        {(read) => (
          <div className="parts">
            <FromModernGov roster={read} controller={controller} />
            <AddedByTheCouncil roster={read} controller={controller} />
          </div>
        )}
      </ReadArea>
    </>
  );
}

type Shown = { roster: Roster; controller: CouncillorsController };

function FromModernGov({ roster, controller }: Shown): ReactElement {
  const heading = useId();
  const warning = useId();
  const { working } = useStore(controller);
  const isUnsaved = isRosterChanged(roster);
  const isRefreshing = working === 'refresh';
  const given = roster.councillors.filter(({ fromModernGov }) => fromModernGov);
  return (
    <section aria-labelledby={heading}>
      <div className="heading-line">
        <div className="from-moderngov">
          <h3 id={heading}>From ModernGov</h3>
          <p className="small">Refresh from ModernGov gets them now, rather than tonight.</p>
          <p className="refresh-warning" id={warning}>
            {isUnsaved && (
              <>
                <Mark mark="warning" />
                Save or undo the changes to the council's own first.
              </>
            )}
          </p>
        </div>
        <Button
          isPending={isRefreshing}
          isDisabled={isUnsaved || (working !== null && !isRefreshing)}
          onPress={controller.refresh}
          {...(isUnsaved && { 'aria-describedby': warning })}
        >
          {isRefreshing ? 'Refreshing from ModernGov…' : 'Refresh from ModernGov'}
        </Button>
      </div>
      {given.length === 0 ? (
        <p>ModernGov has given no councillors for this council.</p>
      ) : (
        <>
          <p>
            These come from the council's ModernGov each night, with their photos, parties and
            wards, so they are changed there.
          </p>
          <ul className="councillors" aria-label="Councillors from ModernGov">
            {given.map((councillor) => (
              <li key={councillor.id} className="councillor">
                <Photo address={councillor.photo} />
                <div>
                  <p>
                    <b>{councillor.name}</b>
                  </p>
                  <p className="small">
                    {[councillor.party, councillor.ward].filter(Boolean).join(', ')}
                  </p>
                  <ItsPhotoButton {...{ councillor, roster, controller }} />
                </div>
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}

function AddedByTheCouncil({ roster, controller }: Shown): ReactElement {
  const heading = useId();
  const { working } = useStore(controller);
  const { own, councillors } = roster;
  const edit = (edited: OwnCouncillorRow) =>
    controller.editOwn(own.map((row) => (row.key === edited.key ? edited : row)));
  return (
    <section aria-labelledby={heading}>
      <div>
        <h3 id={heading}>Added by the council</h3>
        <p className="small">
          Anyone else who speaks at meetings, such as officers. Removing someone here leaves their
          name on transcripts already named.
        </p>
      </div>
      {own.length === 0 ? (
        <p>Nobody has been added.</p>
      ) : (
        <ul className="form" aria-label="Added by the council">
          {own.map((row, at) => (
            <OwnRow
              key={row.key}
              row={row}
              number={at + 1}
              saved={councillors.find(({ id }) => id === row.id) ?? null}
              onEdit={edit}
              {...{ roster, controller }}
            />
          ))}
        </ul>
      )}
      <div>
        <Button isDisabled={working !== null} onPress={controller.addOwn}>
          Add someone
        </Button>
      </div>
    </section>
  );
}

type OwnRowProps = Shown & {
  row: OwnCouncillorRow;
  number: number;
  /** The councillor as last saved. Null for one that was just added. */
  saved: Councillor | null;
  onEdit: (row: OwnCouncillorRow) => void;
};

function OwnRow({ row, number, saved, onEdit, roster, controller }: OwnRowProps): ReactElement {
  const isDisabled = useStore(controller).working !== null;
  return (
    <li className="councillor councillor--own">
      <Photo address={saved?.photo ?? null} />
      <TextField
        label={`Name ${number}`}
        autoComplete="off"
        autoFocus={row.id === null}
        value={row.name}
        onChange={(name) => onEdit({ ...row, name })}
        isDisabled={isDisabled}
      />
      <TextField
        label={`Role ${number} (optional)`}
        autoComplete="off"
        value={row.role}
        onChange={(role) => onEdit({ ...row, role })}
        isDisabled={isDisabled}
      />
      <div>
        <Button
          variant="quiet"
          aria-label={`Remove ${isolated(row.name.trim()) || `row ${number}`}`}
          isDisabled={isDisabled}
          onPress={() => controller.removeOwn(row)}
        >
          Remove
        </Button>
        {saved && <ItsPhotoButton {...{ councillor: saved, roster, controller }} />}
      </div>
    </li>
  );
}

function ItsPhotoButton({
  councillor,
  roster,
  controller,
}: Shown & { councillor: Councillor }): ReactElement {
  const { working } = useStore(controller);
  return (
    <PhotoButton
      councillor={councillor}
      isPending={working === `photo ${councillor.id}`}
      isDisabled={working !== null || isRosterChanged(roster)}
      onChosen={(photo) => controller.addPhoto(councillor, photo)}
    />
  );
}
