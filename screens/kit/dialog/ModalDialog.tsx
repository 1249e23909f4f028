import { type ReactElement, type ReactNode, useId } from 'react';
import { Dialog } from 'react-aria-components/Dialog';
import { Modal, ModalOverlay } from 'react-aria-components/Modal';
import './dialog.css';

export type ModalDialogProps = {
  title: string;
  children: ReactNode;
  /** On Escape. Without it, only the buttons inside answer. */
  onClose?: () => void;
  /** On a press beside it too. */
  closesOutside?: boolean;
  /** The ids of what is read with the title. */
  describedBy?: string;
  /** The id of what belongs to its name: more reliably read than a description. */
  namedWith?: string;
};

/** Over everything else, and holding the focus, for as long as it is drawn. */
export function ModalDialog(props: ModalDialogProps): ReactElement {
  const { title, children, onClose, closesOutside = false, describedBy, namedWith } = props;
  const heading = useId();
  return (
    <ModalOverlay
      className="backdrop"
      isOpen
      isDismissable={closesOutside}
      isKeyboardDismissDisabled={onClose === undefined}
      onOpenChange={(isOpen) => !isOpen && onClose?.()}
    >
      <Modal className="dialog__place">
        <Dialog
          className="dialog"
          {...(describedBy && { 'aria-describedby': describedBy })}
          aria-labelledby={namedWith ? `${heading} ${namedWith}` : heading}
        >
          <h2 id={heading}>{title}</h2>
          {children}
        </Dialog>
      </Modal>
    </ModalOverlay>
  );
}
